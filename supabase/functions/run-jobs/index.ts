import { answerPost } from '../_shared/answers.ts'
import { requireServiceKey } from '../_shared/caller.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'

// Called every few minutes by a timer. The database does what it can alone; jobs that send mails have their place here.
Deno.serve(
  answerPost(async (_, request) => {
    requireServiceKey(request)
    return unwrap(await createServiceClient().rpc('run_jobs'))
  }),
)

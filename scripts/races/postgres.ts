/** A Postgres of the machine's own, which takes requests side by side: the embedded one takes them one by one. */
import { execFileSync, spawn } from 'node:child_process'
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { readSchema } from '../../local-backend/database.ts'

const DEBIAN_FOLDER = '/usr/lib/postgresql'

/** What Postgres 17 has and the one of Debian 12 lacks. */
const NEWER_PARTS = `
  set allow_system_table_mods = on;
  do $$ begin
    if current_setting('server_version_num')::integer < 170000 then
      create collation pg_catalog.pg_c_utf8 (provider = libc, locale = 'C.UTF-8');
    end if;
    if current_setting('server_version_num')::integer < 160000 then
      create function pg_catalog.pg_input_is_valid(value text, type text) returns boolean language plpgsql as $f$
      begin
        execute format('select %L::%s', value, type);
        return true;
      exception when others then
        return false;
      end $f$;
    end if;
  end $$;`

/** One connection. Statements run in their order; a refused one resolves to its error. */
export interface Connection {
  run(sql: string): Promise<string>
  close(): void
}

/** Starts an empty server with the whole schema, which ends with `stop`. */
export async function startPostgres(): Promise<{ connect(): Connection; stop(): void }> {
  const programs = findPrograms()
  const folder = mkdtempSync(join(tmpdir(), 'races-'))
  // Postgres refuses to run as root.
  const owner = process.getuid?.() === 0 ? { uid: readId('-u'), gid: readId('-g') } : null
  if (owner) chownSync(folder, owner.uid, owner.gid)
  const call = (name: string, ...options: string[]) =>
    execFileSync(join(programs, name), options, { ...owner, cwd: folder, stdio: 'ignore' })
  const data = join(folder, 'data')
  call('initdb', '-D', data, '-U', 'postgres', '-A', 'trust', '-E', 'UTF8', '--locale', 'C.UTF-8')
  call(
    'pg_ctl',
    '-D',
    data,
    '-w',
    '-l',
    join(folder, 'log'),
    '-o',
    `-k ${folder} -c listen_addresses='' -c fsync=off`,
    'start',
  )
  const server = {
    connect: () => connect(join(programs, 'psql'), folder),
    stop() {
      call('pg_ctl', '-D', data, '-m', 'immediate', 'stop')
      rmSync(folder, { recursive: true })
    },
  }
  try {
    const owningConnection = server.connect()
    for (const { name, sql } of [{ name: 'newer parts', sql: NEWER_PARTS }, ...(await readSchema())]) {
      const answer = await owningConnection.run(sql)
      if (answer.includes('ERROR:')) throw new Error(`${name}: ${answer}`)
    }
    owningConnection.close()
    return server
  } catch (error) {
    server.stop()
    throw error
  }
}

function findPrograms(): string {
  const versions = existsSync(DEBIAN_FOLDER) ? readdirSync(DEBIAN_FOLDER) : []
  const newest = versions.sort((one, other) => Number(other) - Number(one))[0]
  if (!newest) throw new Error('This needs a Postgres: apt-get install postgresql')
  return join(DEBIAN_FOLDER, newest, 'bin')
}

function readId(kind: '-u' | '-g'): number {
  return Number(execFileSync('id', [kind, 'postgres'], { encoding: 'utf8' }))
}

function connect(psql: string, socketFolder: string): Connection {
  const options = ['-X', '-q', '-A', '-t', '-v', 'VERBOSITY=terse', '-h', socketFolder, '-U', 'postgres', 'postgres']
  // Errors come in their place among the answers.
  const child = spawn('sh', ['-c', 'exec "$0" "$@" 2>&1', psql, ...options], { stdio: ['pipe', 'pipe', 'inherit'] })
  let heard = ''
  let last: Promise<unknown> = Promise.resolve()
  const ask = (sql: string) =>
    new Promise<string>((done) => {
      const end = `end of ${crypto.randomUUID()}\n`
      const hear = () => {
        if (!heard.endsWith(end)) return
        child.stdout.off('data', hear)
        done(heard.slice(0, -end.length).trim())
        heard = ''
      }
      child.stdout.on('data', hear)
      child.stdin.write(`${sql}\n;\n\\echo ${end}`)
    })
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    heard += text
  })
  return {
    run(sql) {
      const answer = last.then(() => ask(sql))
      last = answer
      return answer
    },
    close: () => void child.stdin.end(),
  }
}

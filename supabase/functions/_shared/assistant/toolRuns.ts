import { createServiceClient } from '../clients.ts'

/** Runs a read and notes it, so that anybody can see later what an answer rests on. */
export async function runTool(
  userId: string,
  conversationId: string,
  toolName: string,
  run: () => Promise<string>,
): Promise<string> {
  let status = 'success'
  try {
    return await run()
  } catch (error) {
    status = 'error'
    console.error(`Tool ${toolName} failed:`, error)
    return ''
  } finally {
    const { error } = await createServiceClient()
      .from('ai_tool_calls')
      .insert({ user_id: userId, conversation_id: conversationId, tool_name: toolName, status })
    if (error) console.error('A tool call could not be noted:', error)
  }
}

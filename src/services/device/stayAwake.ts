/**
 * Browsers put pages to sleep that have lain behind others for a while, and nothing arrives there any more. One that holds a lock
 * stays awake, until the returned operation is called.
 */
export function stayAwake(): () => void {
  let end = () => {}
  const isOver = new Promise<void>((done) => {
    end = done
  })
  // Pages without a secure address have no locks.
  navigator.locks?.request('tq_awake', { mode: 'shared' }, () => isOver).catch(() => {})
  return end
}

/** Does the work in one tab at a time; a browser without locks does it at once. */
export async function runAlone(name: string, work: () => Promise<void>): Promise<void> {
  await (navigator.locks ? navigator.locks.request(name, work) : work())
}

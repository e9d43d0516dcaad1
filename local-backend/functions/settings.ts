import { readFile } from 'node:fs/promises'

const CONFIG = new URL('../../supabase/config.toml', import.meta.url)

/** Functions want a valid token unless `[functions.<name>]` in config.toml says `verify_jwt = false`. */
export async function mustVerifyToken(name: string): Promise<boolean> {
  const config = await readFile(CONFIG, 'utf8').catch(() => '')
  const section = config.split(/^\s*\[/m).find((text) => text.startsWith(`functions.${name}]`))
  return !section || !/^\s*verify_jwt\s*=\s*false/m.test(section)
}

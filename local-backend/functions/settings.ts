import { readFile } from 'node:fs/promises'

/** Functions want a valid token unless `[functions.<name>]` in config.toml says `verify_jwt = false`. */
export async function mustVerifyToken(configFile: string, name: string): Promise<boolean> {
  const config = await readFile(configFile, 'utf8').catch(() => '')
  const section = config.split(/^\s*\[/m).find((text) => text.startsWith(`functions.${name}]`))
  return !section || !/^\s*verify_jwt\s*=\s*false/m.test(section)
}

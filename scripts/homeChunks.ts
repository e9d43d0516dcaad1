import path from 'node:path'

/** The modules that each kind of signed-in start draws at once. */
const HOMES: Record<string, string[]> = {
  signIn: ['auth/AuthScreen'],
  everybody: [
    'shell/DashboardShell',
    '../providers/auth/signedIn',
    '../providers/patrol/patrolOperations',
    '../services/siteService',
    '../services/backend/liveClient',
  ],
  patrol: ['shell/OfficerShell', 'patrol/GuardView'],
  officer: ['shell/OfficerShell', 'officer/GuardDashboard'],
  command: [
    'command/AdminDashboard',
    'command/CommandCenterView',
    'command/EmergencyAlerts',
    // Two seconds later it would fetch the whole patrol for one function.
    '../services/credentialAlertService',
  ],
}

interface ModuleGraph {
  getModuleInfo: (id: string) => { importedIds: string[]; code: string | null } | null
}

let homesOf: Map<string, string[]> | undefined

/**
 * Left to itself, a start falls into a hundred small files, each of which costs a phone a request. This puts the code of
 * each home into one file, and what several of them need into another. Null for all that comes later.
 */
export function nameHomeChunk(id: string, graph: ModuleGraph): string | null {
  homesOf ??= findHomes(graph)
  const homes = homesOf.get(id) ?? []
  if (homes.length === 0) return null
  // Whoever signs in needs the same few pieces as everybody who is in.
  if (homes.includes('signIn')) return homes.includes('everybody') || homes.includes('patrol') ? 'common' : null
  if (homes.includes('everybody')) return 'home'
  if (homes.length === 1) return `home-${homes[0]}`
  // A running patrol starts on the weakest lines: it does without what only the other two need.
  return homes.includes('patrol') ? 'home' : 'home-desks'
}

/** All icons hang on one list: which of them a module draws stands in its code. */
function listImports(graph: ModuleGraph, id: string): string[] {
  const { importedIds = [], code } = graph.getModuleInfo(id) ?? {}
  const iconList = importedIds.find((imported) => imported.endsWith('/lucide-react.mjs'))
  if (!iconList) return importedIds
  const [, names = ''] = /import {([^}]*)} from ['"]lucide-react/.exec(code ?? '') ?? []
  const icons = names.split(',').map((name) => findIcon(graph, iconList, name.trim().split(' ')[0] ?? ''))
  return [...importedIds.filter((imported) => imported !== iconList), ...icons]
}

function findIcon(graph: ModuleGraph, iconList: string, name: string): string {
  const { code } = graph.getModuleInfo(iconList) ?? {}
  const [, file] = new RegExp(`default as ${name}\\b[^}]*} from '(.+)'`).exec(code ?? '') ?? []
  if (!file) throw new Error(`There is no icon ${name}`)
  return path.join(path.dirname(iconList), file)
}

function findHomes(graph: ModuleGraph): Map<string, string[]> {
  const found = new Map<string, string[]>()
  for (const [home, screens] of Object.entries(HOMES)) {
    const reached = new Set(screens.map((screen) => findModule(graph, screen)))
    for (const id of reached) {
      for (const imported of listImports(graph, id)) reached.add(imported)
    }
    for (const id of reached) found.set(id, [...(found.get(id) ?? []), home])
  }
  return found
}

function findModule(graph: ModuleGraph, screen: string): string {
  const file = path.resolve(import.meta.dirname, '../src/components', screen)
  const id = [`${file}.tsx`, `${file}.ts`].find((candidate) => graph.getModuleInfo(candidate))
  if (!id) throw new Error(`There is no ${screen} to put into a chunk`)
  return id
}

export function AppRoot() {
  return <main />
}

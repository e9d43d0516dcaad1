/** Screens that only some builds offer: each stays unreachable unless its build setting is "true". */
export const FEATURE_FLAGS = {
  ENABLE_LIVE_OPS: import.meta.env.VITE_ENABLE_LIVE_OPS === 'true',
  ENABLE_ANALYTICS: import.meta.env.VITE_ENABLE_ANALYTICS === 'true',
  ENABLE_SIMULATION_DASHBOARD: import.meta.env.VITE_ENABLE_SIMULATION_DASHBOARD === 'true',
  ENABLE_DEFECT_AUDITS: import.meta.env.VITE_ENABLE_DEFECT_AUDITS === 'true',
}

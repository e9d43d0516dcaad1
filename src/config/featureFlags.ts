/** Screens that this build does not offer stay unreachable while their switch is off. */
export const FEATURE_FLAGS = {
  ENABLE_LIVE_OPS: false,
  ENABLE_ANALYTICS: false,
  ENABLE_SIMULATION_DASHBOARD: false,
  ENABLE_DEFECT_AUDITS: false,
}

/** Categories of the operator console's defect audits; `icon` names an icon of the icon set. */
export const DEFECT_AUDIT_CATEGORIES = {
  timing: { label: 'Timing & Frequency', description: 'Intervals, timeouts, polling, scheduled tasks', icon: 'Clock' },
  state: { label: 'State & Memory', description: 'Memory leaks, stale state, unbounded growth', icon: 'Database' },
  null: { label: 'Null/Undefined', description: 'Missing null checks, default values, NaN', icon: 'AlertTriangle' },
  security: { label: 'Security', description: 'Injection, auth bypass, secrets exposure', icon: 'Shield' },
  performance: { label: 'Performance', description: 'N+1 queries, bottlenecks, scalability', icon: 'Zap' },
  frontend: { label: 'Frontend', description: 'Re-renders, accessibility, UX issues', icon: 'Monitor' },
  backend: { label: 'Backend', description: 'API design, error handling, rate limiting', icon: 'Server' },
  testing: { label: 'Testing', description: 'Missing tests, flaky tests, coverage gaps', icon: 'CheckCircle' },
  architecture: { label: 'Architecture', description: 'God objects, coupling, tech debt', icon: 'GitBranch' },
  data: { label: 'Data & Database', description: 'Missing indexes, data races, constraints', icon: 'HardDrive' },
} as const

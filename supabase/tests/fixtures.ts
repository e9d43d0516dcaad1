export interface People {
  officer: string
  colleague: string
  operator: string
  organization: string
  otherOrganization: string
}

export interface Fixture {
  row: Record<string, unknown>
  /** An update that its administrators might make. */
  change: Record<string, unknown>
}

export type TableName = keyof ReturnType<typeof createFixtures>

/** One row of each table, parents first, about the officer or belonging to the officer's organisation. */
export function createFixtures({ officer, operator, organization }: People) {
  const id = () => crypto.randomUUID()
  const site = id()
  const guard = id()
  const shift = id()
  const schedule = id()
  const ticket = id()
  const audit = id()
  const report = id()
  const person = { user_id: officer, organization_id: organization }
  const place = { location_lat: 51.5, location_lng: 0.1 }
  const time = '2026-01-05T08:00:00Z'

  return {
    organizations: { row: { id: organization, name: 'Agency' }, change: { name: 'Agency' } },
    profiles: {
      row: { id: officer, organization_id: organization, name: 'Officer' },
      change: { phone: '1' },
    },
    guard_cards: { row: { ...person, number: '1' }, change: { number: '2' } },
    guard_card_readings: {
      row: { user_id: officer, front_path: 'f', back_path: 'b', number: '1', type: 'ARMED', valid: false },
      change: { valid: true },
    },
    certifications: { row: { id: id(), user_id: officer, title: 'First aid' }, change: { title: 'Fire' } },
    user_sessions: { row: { id: id(), ...person }, change: { is_active: false } },
    invitations: {
      row: { id: id(), organization_id: organization, email: 'new@demo.test', name: 'New' },
      change: { status: 'revoked' },
    },
    device_tokens: { row: { ...person, token: 'device', platform: 'web' }, change: { active: false } },
    clients: { row: { id: id(), organization_id: organization, name: 'Client' }, change: { name: 'Client 2' } },
    sites: { row: { id: site, organization_id: organization, name: 'Site' }, change: { name: 'Site 2' } },
    checkpoints: { row: { id: id(), site_id: site, name: 'Gate' }, change: { last_scanned: time } },
    guards: { row: { id: guard, ...person }, change: { battery_level: 0.5 } },
    guard_paths: {
      row: { guard_id: guard, user_id: officer, ...place, timestamp: time },
      change: { location_lat: 1 },
    },
    shifts: { row: { id: shift, ...person, site_id: site, start_time: time }, change: { end_time: time } },
    shift_events: {
      row: { id: id(), shift_id: shift, organization_id: organization, event_type: 'NOTE' },
      change: { metadata: { reviewed: true } },
    },
    time_logs: {
      row: { id: id(), ...person, date: '2026-01-05', start_time: time },
      change: { status: 'APPROVED' },
    },
    log_entries: {
      row: { id: id(), ...person, type: 'INCIDENT', content: 'Broken window', audience: 'both' },
      change: { content: 'Broken door' },
    },
    admin_alerts: {
      row: { id: id(), officer_id: officer, organization_id: organization, type: 'EMERGENCY', details: '' },
      change: { read: true },
    },
    speed_anomalies: { row: { id: id(), ...person }, change: { speed_kmh: 1 } },
    geofence_events: { row: { id: id(), ...person, ...place, event_type: 'ARRIVAL' }, change: { accuracy: 1 } },
    guard_activity_alerts: { row: { id: id(), ...person }, change: { created_at: time } },
    emergency_alerts: { row: { id: id(), ...person }, change: { created_at: time } },
    guard_training_records: { row: { id: id(), ...person }, change: { created_at: time } },
    shift_reports: {
      row: {
        id: report,
        organization_id: organization,
        guard_id: officer,
        status: 'COMPLETED',
        date: '2026-01-05',
        // Its officer may still change it.
        shift_start_time: new Date().toISOString(),
      },
      change: { summary: 'Quiet' },
    },
    report_share_links: {
      row: { id: id(), report_id: report, organization_id: organization, token_hash: 'hash' },
      change: { expires_at: time },
    },
    scheduled_reports: {
      row: {
        id: schedule,
        organization_id: organization,
        name: 'Weekly',
        report_type: 'shift_summary',
        frequency: 'weekly',
      },
      change: { name: 'Every week' },
    },
    scheduled_report_logs: {
      row: { id: id(), scheduled_report_id: schedule, status: 'success' },
      change: { status: 'failed' },
    },
    guard_chat_history: {
      row: { id: id(), user_id: officer, conversation_id: 'c', role: 'user', content: 'Hello' },
      change: { content: '' },
    },
    admin_chat_history: {
      row: { id: id(), user_id: officer, role: 'user', content: 'Hello' },
      change: { content: '' },
    },
    ai_tool_calls: {
      row: { id: id(), user_id: officer, conversation_id: 'c', tool_name: 'hours', status: 'success' },
      change: { status: 'error' },
    },
    audit_logs: {
      row: { id: id(), organization_id: organization, action: 'site_created', resource_type: 'site' },
      change: { action: '' },
    },
    data_retention_jobs: {
      row: { id: id(), organization_id: organization, job_type: 'cleanup', status: 'running' },
      change: { status: 'completed' },
    },
    feedback_tickets: {
      row: {
        id: ticket,
        user_id: officer,
        user_name: 'Officer',
        user_email: '',
        user_role: 'GUARD',
        type: 'support',
        subject: 'Help',
        message: 'Help',
      },
      change: { status: 'resolved' },
    },
    feedback_responses: {
      row: {
        id: id(),
        ticket_id: ticket,
        responder_id: operator,
        responder_name: 'Operator',
        responder_email: '',
        message: 'Done',
      },
      change: { message: '' },
    },
    defect_audits: {
      row: { id: audit, initiated_by: operator, initiated_by_name: 'Operator', status: 'pending', config: {} },
      change: { status: 'cancelled' },
    },
    defect_audit_findings: {
      row: {
        id: id(),
        audit_id: audit,
        category: '',
        severity: '',
        title: '',
        symptom: '',
        root_cause: '',
        file_path: '',
        recommended_fix: '',
        effort: '',
        risk: '',
      },
      change: { is_resolved: true },
    },
    platform_audit_logs: {
      row: { id: id(), actor_id: operator, actor_email: 'operator@demo.test', action: 'search_users' },
      change: { action: '' },
    },
    daily_usage: { row: { id: organization, service: 'ai', used: 1 }, change: { used: 0 } },
    unfinished_erasures: {
      row: { user_id: officer, organization_id: organization },
      change: { organization_id: organization },
    },
    outbox: { row: { kind: 'email', user_id: officer, payload: {} }, change: { error: '' } },
  } satisfies Record<string, Fixture>
}

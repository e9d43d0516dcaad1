import { Activity, BadgeCheck, CalendarDays, Clock, ScanLine, TriangleAlert } from 'lucide-react'
import type { Icon } from '../../ui/icon'

interface QuickPrompt {
  label: string
  query: string
  category: 'status' | 'reports'
  icon: Icon
}

export const AGENT_QUICK_PROMPTS: QuickPrompt[] = [
  {
    label: 'Fleet Status',
    query: 'What is the current status of all officers and active patrols?',
    category: 'status',
    icon: Activity,
  },
  {
    label: 'Recent Incidents',
    query: 'Show me all incidents from the last 24 hours',
    category: 'status',
    icon: TriangleAlert,
  },
  {
    label: 'Weekly Summary',
    query: 'Give me a complete summary of all patrol activity this week including scans, check-ins, and incidents',
    category: 'reports',
    icon: CalendarDays,
  },
  {
    label: 'Expiring Certs',
    query: 'Which officers have expiring certifications or guard cards in the next 90 days?',
    category: 'status',
    icon: BadgeCheck,
  },
  {
    label: 'Officer Hours',
    query: 'Show me hours worked by each officer this week and flag anyone near overtime',
    category: 'reports',
    icon: Clock,
  },
  {
    label: 'Checkpoint Status',
    query: 'What is the checkpoint compliance status across all sites? List any overdue checkpoints',
    category: 'status',
    icon: ScanLine,
  },
]

export const AGENT_THINKING_PHRASES = [
  'Thinking...',
  'Pulling real-time data...',
  'Cross-referencing records...',
  'Building your answer...',
  'Almost there...',
]

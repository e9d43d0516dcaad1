/*
 * Wraps the admin screens and dialogs in lazy imports, each with a loader and the name of the
 * export to take from the loaded module. That name is a plain string and has to follow when the
 * export is renamed.
 */
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'

// The code of each tab arrives with its first use.
export const SimpleLiveOperationsView = lazyWithRetryNamed(
  () => import('./SimpleLiveOperationsView'),
  'SimpleLiveOperationsView',
)
/**
 * The path stays a literal inside import(), because bundlers need that to split the module off.
 */
export const ReportsView = lazyWithRetryNamed(() => import('../reports/ReportsView'), 'ReportsView')
export const IncidentLogView = lazyWithRetryNamed(() => import('./IncidentLogView'), 'IncidentLogView')
export const PersonnelView = lazyWithRetryNamed(() => import('../personnel/PersonnelView'), 'PersonnelView')
export const SitesView = lazyWithRetryNamed(() => import('../sites/SitesView'), 'SitesView')
export const SettingsView = lazyWithRetryNamed(() => import('../settings/SettingsView'), 'SettingsView')
export const AgentChat = lazyWithRetryNamed(() => import('./AgentChat'), 'AgentChat')
export const AnalyticsView = lazyWithRetryNamed(() => import('./AnalyticsView'), 'AnalyticsView')
export const FeedbackModal = lazyWithRetryNamed(() => import('../operator/FeedbackModal'), 'FeedbackModal')
/**
 * The path does not repeat the name here: AdminTour is an export of the tour module.
 */
export const AdminTour = lazyWithRetryNamed(() => import('../shell/tour'), 'AdminTour')
export const KeyboardShortcutsModal = lazyWithRetryNamed(
  () => import('./KeyboardShortcutsModal'),
  'KeyboardShortcutsModal',
)

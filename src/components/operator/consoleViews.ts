import { lazyWithRetryNamed } from '../ui/lazyWithRetry'

// Each view's code arrives with its first use.
export const PlatformOverview = lazyWithRetryNamed(() => import('./PlatformOverview'), 'PlatformOverview')
export const OrganizationsView = lazyWithRetryNamed(() => import('./OrganizationsView'), 'OrganizationsView')
export const OrganizationDetailView = lazyWithRetryNamed(
  () => import('./OrganizationDetailView'),
  'OrganizationDetailView',
)
export const UserSearchView = lazyWithRetryNamed(() => import('./UserSearchView'), 'UserSearchView')
export const FeedbackManagementView = lazyWithRetryNamed(
  () => import('./feedback/FeedbackManagementView'),
  'FeedbackManagementView',
)
export const SuperAdminAuditView = lazyWithRetryNamed(() => import('./SuperAdminAuditView'), 'SuperAdminAuditView')
export const CommsTestPanel = lazyWithRetryNamed(() => import('./CommsTestPanel'), 'CommsTestPanel')
export const DefectAuditView = lazyWithRetryNamed(() => import('./defects/DefectAuditView'), 'DefectAuditView')

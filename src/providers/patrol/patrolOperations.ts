/** What is loaded once somebody is signed in: the sign-in page does without it. */
export { clearPatrolSession } from './clearPatrol'
export { findRemoteEnd, followRemoteEnd, followSite, restoreSession } from './restoreSession'

import type { FeedbackType } from '../../../types/feedback'

export const MAX_SUBJECT_LENGTH = 200
export const MAX_MESSAGE_LENGTH = 2000
export const RATING_WORDS = ['Poor', 'Fair', 'Good', 'Great', 'Excellent']

interface TypeCard {
  description: string
  subjectPlaceholder: string
  messagePlaceholder: string
}

export const FEEDBACK_TYPE_CARDS: Record<FeedbackType, TypeCard> = {
  feedback: {
    description: 'Share your thoughts about the app',
    subjectPlaceholder: 'Brief summary of your feedback...',
    messagePlaceholder: 'Tell us what you think about Tarvoxen Quarn. What do you like? What could be better?',
  },
  support: {
    description: 'Get help with an issue',
    subjectPlaceholder: 'What do you need help with?',
    messagePlaceholder: 'Describe your issue in detail. Include any error messages or steps to reproduce the problem.',
  },
  bug_report: {
    description: 'Report a problem or bug',
    subjectPlaceholder: 'Describe the bug briefly...',
    messagePlaceholder:
      'Please describe:\n1. What happened?\n2. What did you expect to happen?\n3. Steps to reproduce the issue',
  },
  feature_request: {
    description: 'Suggest a new feature',
    subjectPlaceholder: 'What feature would you like?',
    messagePlaceholder: 'Describe the feature you would like to see. How would it help your workflow?',
  },
}

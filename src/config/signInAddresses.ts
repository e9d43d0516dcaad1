/** Where sign-in providers and e-mails return to inside the phone shell. */
export const NATIVE_CALLBACK_URL = 'dad.iverarazororu.ror://callback'

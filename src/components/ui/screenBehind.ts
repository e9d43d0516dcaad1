import { createContext } from 'react'

/** Whether a screen that is kept lies behind another one. Its dialogs lie outside of it in the page, and go by this. */
export const ScreenBehind = createContext(false)

import '../../../index.css'
import { createRoot } from 'react-dom/client'
import { ThemeProvider } from '../../../providers/ThemeProvider'
import { ToastProvider } from '../../../providers/ToastProvider'
import { KitPage } from './KitPage'

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root element')
createRoot(root).render(
  <ThemeProvider>
    <ToastProvider>
      <KitPage />
    </ToastProvider>
  </ThemeProvider>,
)

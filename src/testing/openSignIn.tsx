import { render } from '@testing-library/react'
import { BrowserRouter } from 'react-router'

/** Opens the sign-in page at the page's address. The app reads that when it is loaded, so it is imported only here. */
export async function openSignIn(): Promise<void> {
  const { AuthScreen } = await import('../components/auth/AuthScreen')
  const { AuthProvider } = await import('../providers/AuthProvider')
  const { DataProvider } = await import('../providers/DataProvider')
  const { ToastProvider } = await import('../providers/ToastProvider')
  render(
    <BrowserRouter>
      <ToastProvider>
        <AuthProvider>
          <DataProvider>
            <AuthScreen />
          </DataProvider>
        </AuthProvider>
      </ToastProvider>
    </BrowserRouter>,
  )
}

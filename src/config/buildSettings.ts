/** Values fixed when the app is built. An empty backend address or key means mock mode. */
export const BUILD_SETTINGS = {
  VITE_BACKEND_URL: setting(import.meta.env.VITE_BACKEND_URL),
  VITE_BACKEND_ANON_KEY: setting(import.meta.env.VITE_BACKEND_ANON_KEY),
  VITE_MAP_TOKEN: setting(import.meta.env.VITE_MAP_TOKEN),
  VITE_MONITORING_DSN: setting(import.meta.env.VITE_MONITORING_DSN),
  /** Public web address for links in e-mails; needed where the page has none of its own (phone shell). */
  VITE_WEB_APP_BASE_URL: setting(import.meta.env.VITE_WEB_APP_BASE_URL),
  /** The product's own web domain, which is never the backend's address. */
  VITE_PRODUCT_WEB_DOMAIN: setting(import.meta.env.VITE_PRODUCT_WEB_DOMAIN),
  /** Host suffix under which the backend provider serves projects. */
  VITE_BACKEND_PROJECT_HOST_SUFFIX: setting(import.meta.env.VITE_BACKEND_PROJECT_HOST_SUFFIX) || 'supabase.co',
  VITE_SUPPORT_EMAIL: setting(import.meta.env.VITE_SUPPORT_EMAIL) || 'support@example.com',
  /** The install page on the marketing site. */
  VITE_PUBLIC_DOWNLOAD_PAGE_URL:
    setting(import.meta.env.VITE_PUBLIC_DOWNLOAD_PAGE_URL) || 'https://www.example.com/download',
  BASE_PATH: '/',
  MODE: 'production',
}

export const PRODUCT_WEB_DOMAIN = BUILD_SETTINGS.VITE_PRODUCT_WEB_DOMAIN
export const BACKEND_PROJECT_HOST_SUFFIX = BUILD_SETTINGS.VITE_BACKEND_PROJECT_HOST_SUFFIX
export const SUPPORT_EMAIL = BUILD_SETTINGS.VITE_SUPPORT_EMAIL
export const PUBLIC_DOWNLOAD_PAGE_URL = BUILD_SETTINGS.VITE_PUBLIC_DOWNLOAD_PAGE_URL

export const REQUIRED_ENV_VARS = ['VITE_BACKEND_URL', 'VITE_BACKEND_ANON_KEY'] as const
export const OPTIONAL_ENV_VARS = ['VITE_MAP_TOKEN', 'VITE_MONITORING_DSN'] as const

function setting(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

/// <reference types="vite/client" />

/** The settings that a build takes from its environment; `shared/settings.ts` says what they mean. */
interface ImportMetaEnv {
  readonly VITE_API_SERVER?: string
  readonly VITE_RESOURCE_SERVER?: string
  readonly VITE_SMS_SERVER?: string
  readonly VITE_SMS_APPLICATION_ID?: string
  readonly VITE_SMS_REST_API_KEY?: string
  readonly VITE_DOWNLOAD_PAGE?: string
  readonly VITE_CONTACT_NUMBER?: string
  readonly VITE_MAKER?: string
  readonly VITE_PUBLICATION_YEAR?: string
}

/**
 * What differs between installations. Each value comes from the environment of the build; without one, the
 * servers are those that serve the page itself.
 */
const env = import.meta.env

/** Base address of the API server, without a slash at its end. */
export const serverUlr = baseAddress(env.VITE_API_SERVER)

/** Base address of the resource server, without a slash at its end. */
export const addUrl = baseAddress(env.VITE_RESOURCE_SERVER)

export const sms = {
  server: baseAddress(env.VITE_SMS_SERVER),
  applicationId: env.VITE_SMS_APPLICATION_ID ?? '',
  restApiKey: env.VITE_SMS_REST_API_KEY ?? '',
}

/** The page that offers the app, sent along when a user shares it. */
export const downloadPage = env.VITE_DOWNLOAD_PAGE ?? baseAddress('')

export const contactNumber = env.VITE_CONTACT_NUMBER ?? '400-000-0000'
export const maker = env.VITE_MAKER ?? '栖砚'
export const publicationYear = env.VITE_PUBLICATION_YEAR ?? '2017'

function baseAddress(address: string | undefined): string {
  return (address || globalThis.location?.origin || '').replace(/\/+$/, '')
}

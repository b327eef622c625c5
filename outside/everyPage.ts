/** Headers of all that the stand-ins answer: pages of a phone app come from an address of their own. */
export const FOR_EVERY_PAGE = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, HEAD, POST',
  'access-control-allow-headers': '*',
  'access-control-allow-private-network': 'true',
  'x-content-type-options': 'nosniff',
}

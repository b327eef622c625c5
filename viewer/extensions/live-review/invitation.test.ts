/*
 * Checks that an invitation keeps the path, query and fragment of the page's address, and that its
 * own fields go in before the fragment.
 */
import { expect, test } from 'vitest'
import { invitationAddress } from './invitation'

test.each([
  ['https://site.test/a', {}],
  ['https://site.test/a?model=1', { model: '1' }],
  ['https://site.test/a#b?c', {}],
  ['https://site.test/a?model=1#b&c', { model: '1' }],
])('an invitation to %s leads to the same place', (address, fields) => {
  const url = new URL(address)
  // The id holds & and #, either of which would cut the field short if it went in unencoded.
  const invitation = new URL(invitationAddress(address, 'urn:1&x=2#3'))
  expect([invitation.pathname, invitation.hash]).toEqual([url.pathname, url.hash])
  expect(Object.fromEntries(invitation.searchParams)).toEqual({
    ...fields,
    invited: 'true',
    itemid: 'urn:1&x=2#3',
    doNotRedirect: 'true',
  })
  expect(invitationAddress(address)).not.toContain('itemid')
})

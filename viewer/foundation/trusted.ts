/**
 * Pages may demand that scripts and markup pass a policy before the browser takes them ("Trusted Types"). The viewer's
 * lets through what its own code has written, and nothing else comes here. Such a page has to allow its name.
 */
const NAME = 'kelvoran'

interface Policy {
  createHTML(markup: string): string
  createScriptURL(address: string): string
}

interface PolicyFactory {
  createPolicy(name: string, rules: Policy): Policy
}

const asWritten = (text: string) => text
const plain: Policy = { createHTML: asWritten, createScriptURL: asWritten }
let policy: Policy | undefined

/** For sinks of markup and of script addresses. The answers only look like texts. */
export function trusted(): Policy {
  policy ??= makePolicy()
  return policy
}

function makePolicy(): Policy {
  const { trustedTypes } = globalThis as { trustedTypes?: PolicyFactory }
  try {
    return trustedTypes?.createPolicy(NAME, plain) ?? plain
  } catch {
    console.error(
      `The page's Content-Security-Policy keeps the viewer from working: "trusted-types" lacks ${NAME}.`,
    )
    return plain
  }
}

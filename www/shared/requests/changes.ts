/** Changes that this page has sent to the server. */
export const changes = { count: 0, underWay: new Set<Promise<unknown>>() }

export async function noteChange<Reply>(reply: Promise<Reply>): Promise<Reply> {
  changes.count += 1
  changes.underWay.add(reply)
  try {
    return await reply
  } finally {
    changes.underWay.delete(reply)
  }
}

import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

/** Light enough for a login to be answered in some ten milliseconds. */
const COST = { N: 4096 }

export function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `${salt.toString('hex')}:${scryptSync(password, salt, 32, COST).toString('hex')}`
}

export function isPassword(password: string, hashed: string): boolean {
  const [salt, expected] = hashed.split(':').map((part) => Buffer.from(part, 'hex'))
  return timingSafeEqual(scryptSync(password, salt, 32, COST), expected)
}

import { fault } from '../forms/fieldRules'
import type { FormField } from './RecordKind'

export const isAmount = ({ input }: { input?: string }) => input === 'amount' || input === 'signedAmount'

/**
 * What keeps a form from being sent. Fields that are checked as the user leaves them all have their say, of the
 * others only the first.
 */
export function formFaults(fields: FormField[], values: Record<string, string>): string[] {
  const faults = fields.flatMap((field) => {
    const message = field.rule && fault(field.rule, values[field.as])
    return message ? [{ message, whenLeft: 'whenLeft' in field }] : []
  })
  const own = faults.filter(({ whenLeft }) => whenLeft)
  return (own.length > 0 ? own : faults.slice(0, 1)).map(({ message }) => message)
}

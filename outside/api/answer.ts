/*
 * Finds the handler for a path and an action, runs it on the store's data and wraps what it
 * returns into a reply. The tables are built once, from the exports of the imported modules. A
 * `Refusal` becomes an unsuccessful reply with its message, while other errors go on to the
 * caller.
 */
import type { Data, Store } from '../store'
import * as accounts from './accounts'
import * as documents from './documents'
import * as money from './money'
import * as notices from './notices'
import * as projects from './projects'
import { type Handler, type Payload, type Question, Refusal } from './question'
import * as suppliers from './suppliers'
import * as tasks from './tasks'

// Each file of actions exports nothing else: the name of a handler is the action that requests ask for.
const { replaceEquipment, ...userActions } = accounts
/**
 * These two are asked for under `/functions`, the remaining notices under `/user`.
 */
const { getBanner, addFeedBack, ...texts } = notices
const { getModelList, ...documentLists } = documents

const PATHS = new Map([
  ['/user', actions({ ...userActions, ...texts })],
  [
    '/functions',
    actions({
      replaceEquipment,
      getBanner,
      addFeedBack,
      ...projects,
      ...tasks,
      ...money,
      ...documentLists,
      ...suppliers,
    }),
  ],
  ['/model', actions({ getModelList })],
])

function actions(handlers: Record<string, Handler>): Map<string, Handler> {
  return new Map(Object.entries(handlers))
}

export function isApiPath(path: string): boolean {
  return PATHS.has(path)
}

export function answer(path: string, question: Omit<Question, 'data'>, store: Store): Payload {
  const action = question.fields.get('action') ?? ''
  try {
    const handler = PATHS.get(path)?.get(action)
    if (!handler) throw new Refusal(`未知的操作：${action}`)
    const carryOut = (data: Data) => handler({ ...question, data })
    // The name decides: an action that begins with `get` bypasses `store.change`, so its handler
    // must not write.
    const payload = action.startsWith('get') ? carryOut(store.data) : store.change(carryOut)
    // The payload comes last so that a handler can overrule `success`, as `login` does on a new
    // device.
    return { success: true, message: '', ...payload }
  } catch (failure) {
    if (failure instanceof Refusal) return { success: false, message: failure.message }
    throw failure
  }
}

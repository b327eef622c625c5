import { ref, shallowRef } from 'vue'
import { showAlert, showConfirm } from '../dialogs/dialogs'
import type { Source } from '../records/RecordKind'
import type { ActionName, Reply } from '../requests/actions'
import { type Fields, fGetData } from '../requests/fGetData'
import { follow, followInForm, tellNews } from './followEntries'
import { findEntry } from './lostEntries'
import { changeNote, dropNote, type LostEntry, lostEntry, noteEntry, type SentEntry } from './sentEntries'

/** Sends what a form adds to a list, and never twice because a reply was lost. */
export class EntrySender {
  /**
   * What became of an entry whose reply is missing: "unknown" while the app finds out, "missing" when its list doesn't
   * show it and it can be sent again.
   */
  readonly fate = ref<LostEntry['fate']>()
  /** Frees the form for the next entry while the app finds out. The user hears of this one wherever they are. */
  readonly goOn = shallowRef<() => void>()

  constructor(
    private readonly list: Source,
    /** Whether the user sees what the form says. */
    private readonly isShown: () => boolean,
  ) {
    this.fate.value = lostEntry(list)?.fate
  }

  /** Answers the reply, or nothing when the entry isn't stored. */
  async send(action: ActionName, fields: Fields): Promise<Reply | null> {
    const earlier = lostEntry(this.list)
    const isSame = earlier && JSON.stringify(earlier.fields) === JSON.stringify(fields)
    // It may have arrived since the list was asked.
    if (earlier && (await this.isStored(earlier))) {
      if (isSame) return { success: true }
      const message = '上次填写的内容已经提交成功，可以在列表中修改。现在填写的内容要作为新的一条提交吗？'
      if (!(await showConfirm({ message, no: '取消', yes: '提交' }))) return null
    }
    this.fate.value = undefined
    const entry = noteEntry(action, this.list, fields)
    if (!entry) {
      return fGetData(action, fields, () =>
        showAlert('没有收到回复，内容可能已经提交。请先查看列表，以免重复提交'),
      )
    }
    const wasOffline = !navigator.onLine
    const reply = await fGetData(action, fields)
    const canHaveLeft = !wasOffline || navigator.onLine
    if (!reply && canHaveLeft) return (await this.isStored(entry, true)) ? { success: true } : null
    if (reply && reply.success !== false) changeNote(entry, { fate: 'stored' })
    else dropNote(entry)
    return reply
  }

  /** For a form that finds an entry of unknown fate: an earlier visit ended before the reply came. */
  async resume(): Promise<Reply | null> {
    const entry = lostEntry(this.list)
    return entry && (await this.isStored(entry, true)) ? { success: true } : null
  }

  /** While the form still shows what was sent, it can be emptied for the next entry. */
  private async isStored(entry: SentEntry, isShownInForm = false): Promise<boolean> {
    followInForm(entry)
    this.fate.value = 'unknown'
    const finding = await Promise.race([findEntry(entry), ...(isShownInForm ? [this.nextEntry()] : [])])
    this.goOn.value = undefined
    this.fate.value = finding === 'stored' || finding === 'next' ? undefined : finding
    if (finding === 'next') {
      letGo(entry)
    } else if (finding !== 'stored' && !this.isShown()) {
      tellNews(entry, finding)
    }
    return finding === 'stored'
  }

  private nextEntry(): Promise<'next'> {
    return new Promise((resolve) => {
      this.goOn.value = () => resolve('next')
    })
  }
}

/** The form holds the next entry: what became of this one is told apart from it. */
function letGo(entry: SentEntry): void {
  changeNote(entry, { drafts: undefined })
  follow({ ...entry, drafts: undefined })
}

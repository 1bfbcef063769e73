/** What an owner's save gives back. False and a rejection both mean that it failed. */
// biome-ignore lint/suspicious/noConfusingVoidType: an owner whose save cannot fail returns nothing
export type SaveResult = boolean | void | Promise<boolean | void>

export interface AutosaveDeps<Content> {
  stored: Content
  /** A text that an earlier editor could not save. It is shown in place of `stored`. */
  draft: Content | undefined
  /** Replaces the document and forgets its undo history. */
  show(content: Content): void
  /** The document as it would be saved over `baseline`. */
  read(baseline: Content): Content
  equal(a: Content, b: Content): boolean
  isEditing(): boolean
  canSave?: () => boolean
  /** `isFurther` says that the text was saved before and has not been left since. */
  save(content: Content, isFurther: boolean): SaveResult
}

/** Keeps one document and its stored copy in step without a save button. */
export function createAutosave<Content>(deps: AutosaveDeps<Content>) {
  const { show, read, equal, isEditing, canSave = () => true, save } = deps

  let stored = deps.stored
  /** The document when it was last shown or sent, in the editor's own writing. */
  let sent = stored
  let status: 'saved' | 'saving' | 'failed' = 'saved'
  let result = Promise.resolve(true)
  let lastReceived = stored
  let waiting: Content | undefined
  /** What the saves under way write over. A late echo of it must not come back on screen. */
  let overwritten: Content[] = []
  let stopped = false
  /** The text when it was last left, unless the store refused it. */
  let left = stored
  let isFurther = false

  const current = () => read(status === 'failed' ? stored : sent)

  function load(content: Content) {
    show(content)
    stored = content
    left = content
    sent = read(content)
    status = 'saved'
    result = Promise.resolve(true)
    waiting = undefined
    overwritten = []
  }

  function showWaiting() {
    if (waiting === undefined || status !== 'saved' || stopped || isEditing()) return
    if (equal(waiting, sent)) waiting = undefined
    else if (equal(current(), sent)) load(waiting)
  }

  async function trySave(content: Content): Promise<boolean> {
    try {
      return (await save(content, isFurther)) !== false
    } catch {
      // The owner reports its own failure; here it only means that the text is still unsaved.
      return false
    }
  }

  function send(content: Content) {
    overwritten.push(stored, sent, waiting ?? stored)
    sent = content
    status = 'saving'

    const attempt: Promise<boolean> = trySave(content).then((saved) => {
      if (saved) stored = content
      else if (left === content) left = stored
      if (result === attempt) finishSave(saved)
      return saved
    })
    result = attempt
    isFurther = true
  }

  /** Sends a changed or still unsaved document whose user goes on with it. */
  function saveMeanwhile() {
    if (stopped) return
    const content = current()
    if (canSave() && (status === 'failed' || !equal(content, sent))) send(content)
    else showWaiting()
  }

  function finishSave(saved: boolean) {
    status = saved ? 'saved' : 'failed'
    if (!saved) return
    if (overwritten.some((old) => waiting !== undefined && equal(old, waiting))) waiting = undefined
    overwritten = []
    showWaiting()
  }

  if (deps.draft === undefined) load(stored)
  else {
    show(deps.draft)
    status = 'failed'
  }

  return {
    /** Takes the owner's content, and shows it as soon as no edit would be lost by that. */
    receive(content: Content) {
      if (content === lastReceived) return
      lastReceived = content
      waiting = content
      showWaiting()
    },

    saveMeanwhile,

    /** The same once it is left. Resolves to the result of the newest save. */
    commit(): Promise<boolean> {
      saveMeanwhile()
      left = status === 'saving' ? sent : stored
      isFurther = false
      return result
    },

    /** Has `edit` bring back the text that was last left, or what is stored if that was refused. */
    revert(edit: (before: Content) => void) {
      edit(left)
      if (status !== 'failed' || left !== stored) return
      sent = read(stored)
      status = 'saved'
      result = Promise.resolve(true)
    },

    /** The document is gone: from now on nothing is shown or sent. */
    stop() {
      stopped = true
    },
  }
}

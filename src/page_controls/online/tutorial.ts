/*
 * Keeps the handbook panel, its search and its jump buttons in step. Opening, resetting and
 * jumping all pass through filterTutorialTopics, which decides from the search field which
 * chapters show and clears the marked button. Whether the tutorial was seen lives in page storage,
 * everything else in the elements themselves.
 */
import { pageStorage, readStoredText, writeStoredText } from '../../base/storage/storage.ts'
import { isShown, setShown } from '../../page/elements/element_state.ts'
import type { SidePanels } from '../../shell/side_panels.ts'
import type { App, Module } from '../app.ts'

const storageKey = 'tavik-tutorial-v10'
const ALL_CHAPTERS_TEXT = '共 12 个功能章节，点击标题展开操作要点'

/** The handbook: chapters that unfold, a search over them and a row of buttons that jump to one. */
export function createTutorial({ ui, shell, edit }: App, { refreshScrim }: Pick<SidePanels, 'refreshScrim'>) {
  const chapters = () => [
    ...ui.tutorialPanel.querySelectorAll<HTMLDetailsElement>('[data-tutorial-keywords]'),
  ]

  function isTutorialSeen(): boolean {
    return readStoredText(pageStorage(), storageKey) === 'seen'
  }

  function openTutorial() {
    shell.closeFloatingMenus()
    edit.setTransformPanelVisible(false)
    shell.closeLayersAndFieldPanels()
    shell.closeSidePanels()
    resetTutorialSearch()
    setShown(ui.tutorialPanel, true)
    ui.tutorialPanel.scrollTop = 0
    refreshScrim()
  }

  /** Whoever closes the tutorial on purpose has seen it; until then it opens again at every start. */
  function closeTutorial(markSeen = false) {
    // A call that finds the panel already hidden stores nothing, even with markSeen.
    if (markSeen && isShown(ui.tutorialPanel)) writeStoredText(pageStorage(), storageKey, 'seen')
    setShown(ui.tutorialPanel, false)
    refreshScrim()
  }

  function filterTutorialTopics() {
    const typed = ui.tutorialSearch.value.trim()
    let found = 0
    for (const chapter of chapters()) {
      // The chapter's keywords are searched along with its visible text, so a word can find a
      // chapter that doesn't show it.
      const text = `${chapter.dataset.tutorialKeywords} ${chapter.textContent}`
      const matches = matchesTutorialSearch(text, typed)
      if (matches) found++
      setShown(chapter, matches)
      // An empty search matches every chapter, so the highlight also needs typed text.
      chapter.classList.toggle('is-search-match', matches && typed !== '')
    }
    setShown(ui.clearTutorialSearch, typed !== '')
    setShown(ui.tutorialNoResults, found === 0)
    ui.tutorialSearchStatus.textContent = !typed
      ? ALL_CHAPTERS_TEXT
      : found > 0
        ? `找到 ${found} 个相关章节，点击标题展开操作要点`
        : `没有找到“${typed}”`
    markQuickNavButton(null)
  }

  function resetTutorialSearch({ focus = false } = {}) {
    ui.tutorialSearch.value = ''
    // Runs after the field is emptied, so that all chapters are shown again.
    filterTutorialTopics()
    for (const chapter of chapters()) chapter.open = false
    if (focus) ui.tutorialSearch.focus()
  }

  function jumpToTutorialChapter(button: HTMLElement) {
    const chapter = chapters().find(({ id }) => id === button.dataset.tutorialTarget)
    if (!chapter) return
    // The reset comes first because it folds every chapter and clears the button mark; after the
    // next two lines it would undo both.
    resetTutorialSearch()
    chapter.open = true
    markQuickNavButton(button)
    // Scrolling waits for the next frame, after the chapters were shown and unfolded.
    requestAnimationFrame(() => chapter.scrollIntoView({ behavior: 'smooth', block: 'start' }))
  }

  function markQuickNavButton(current: HTMLElement | null) {
    for (const button of ui.tutorialQuickNav.querySelectorAll('[data-tutorial-target]'))
      button.classList.toggle('is-active', button === current)
  }

  return {
    isTutorialSeen,
    openTutorial,
    closeTutorial,
    filterTutorialTopics,
    resetTutorialSearch,
    jumpToTutorialChapter,
  } satisfies Module
}

/** Every word of the search must occur; full-width letters and capitals make no difference. */
export function matchesTutorialSearch(text: string, search: string): boolean {
  const found = normalizeTutorialSearchText(text)
  // An empty search splits into one empty word, which every text includes, so it matches every
  // chapter.
  return normalizeTutorialSearchText(search)
    .split(' ')
    .every((word) => found.includes(word))
}

function normalizeTutorialSearchText(text: string): string {
  return text.normalize('NFKC').trim().toLocaleLowerCase('zh-CN').replace(/\s+/g, ' ')
}

/*
 * Shows and hides the floating menus and switches the pages of the output menu. No flag records
 * which menu is open: that is read back from the elements, while the chosen output page is kept in
 * the session and applied again at each opening. Button clicks and presses elsewhere on the page
 * both end in the same closing code. The wiring must run only once, since doubled click listeners
 * would open a menu and close it again at once.
 */
import { isShown, setExpanded, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

/**
 * The type is derived from this list, so a name added here must also get an entry in the tabs
 * record before the code type-checks.
 */
const outputTabs = ['markup', 'measure', 'modify', 'model'] as const
export type OutputMenuTab = (typeof outputTabs)[number]

/** The four floating menus: the file menu of the top bar and the three of the toolbar. At most one is open. */
export function createMenus({ ui, session, notices }: App) {
  const state = session.shell

  const menus = {
    file: { menu: ui.fileMenu, button: ui.openButton },
    view: { menu: ui.viewMenu, button: ui.viewButton },
    select: { menu: ui.selectMenu, button: ui.selectButton },
    output: { menu: ui.outputMenu, button: ui.outputButton },
  }
  const toolbarMenus = [ui.viewMenu, ui.selectMenu, ui.outputMenu]

  const tabs: Record<OutputMenuTab, { readonly button: HTMLElement; readonly page: HTMLElement }> = {
    markup: { button: ui.outputMarkupTab, page: ui.outputMarkupTools },
    measure: { button: ui.outputMeasureTab, page: ui.outputMeasureTools },
    modify: { button: ui.outputModifyTab, page: ui.outputModifyTools },
    model: { button: ui.outputModelTab, page: ui.outputModelTools },
  }

  function closeFloatingMenus() {
    for (const { menu, button } of Object.values(menus)) {
      setShown(menu, false)
      setExpanded(button, false)
    }
    ui.viewport.classList.remove('floating-command-menu-open')
  }

  function anyFloatingMenuOpen(): boolean {
    return Object.values(menus).some(({ menu }) => isShown(menu))
  }

  /** A second press on its button closes a menu. */
  function toggleMenu(name: keyof typeof menus) {
    const { menu, button } = menus[name]
    // Read before everything is closed, because closing hides this menu too. Asked afterwards, the
    // answer would be false and a second press would open the menu again.
    const wasOpen = isShown(menu)
    closeFloatingMenus()
    if (wasOpen) return
    setShown(menu, true)
    if (name === 'output') selectOutputMenuTab(state.outputMenuTab)
    notices.tell('panelOpened', name)
    setExpanded(button, true)
    // The class marks an open toolbar menu only: opening "view" adds it, opening "file" leaves it
    // off.
    ui.viewport.classList.toggle('floating-command-menu-open', name !== 'file')
  }

  function selectOutputMenuTab(chosen: OutputMenuTab) {
    state.outputMenuTab = chosen
    for (const name of outputTabs) {
      const { button, page } = tabs[name]
      button.classList.toggle('active', name === chosen)
      button.setAttribute('aria-selected', String(name === chosen))
      setShown(page, name === chosen)
    }
  }

  function closeLayersAndFieldPanels() {
    ui.layersPanel.classList.remove('open')
    ui.fieldPanel.classList.remove('open')
    notices.tell('panelsClosed', 'layersAndField')
  }

  function closeMenusOnOutsidePress({ target }: PointerEvent) {
    const element = target instanceof Element ? target : null
    // A press inside the picker is left to the click that follows. Closing here would make that
    // click find the menu closed and open it again. A target that is no element counts as outside.
    if (isShown(ui.fileMenu) && !element?.closest('.file-picker')) {
      setShown(ui.fileMenu, false)
      setExpanded(ui.openButton, false)
    }
    // Every toolbar slot counts as inside, so a press on another menu's button closes nothing yet;
    // the switch happens in toggleMenu on its click.
    if (toolbarMenus.some(isShown) && !element?.closest('.toolbar-menu-slot')) closeFloatingMenus()
  }

  function wireMenus() {
    for (const [name, { button }] of Object.entries(menus))
      button.addEventListener('click', () => toggleMenu(name as keyof typeof menus))
    for (const name of outputTabs)
      tabs[name].button.addEventListener('click', () => selectOutputMenuTab(name))
    document.addEventListener('pointerdown', closeMenusOnOutsidePress)
    announcePanel(ui.layersPanel, ui.layersButton)
    announcePanel(ui.fieldPanel, ui.fieldButton)
    announcePanel(ui.settingsPanel, ui.settingsButton)
  }

  /** Side panels are opened and closed from many places; their button always says which it is. */
  function announcePanel(panel: HTMLElement, button: HTMLElement) {
    // The observer reports changes only, so the button keeps its initial state until the panel's
    // class first changes.
    const follow = new MutationObserver(() => setExpanded(button, panel.classList.contains('open')))
    follow.observe(panel, { attributeFilter: ['class'] })
  }

  return {
    closeFloatingMenus,
    anyFloatingMenuOpen,
    closeLayersAndFieldPanels,
    wireMenus,
  } satisfies Module
}

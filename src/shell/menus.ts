import { isShown, setExpanded, setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'

const outputTabs = ['markup', 'measure', 'modify', 'model'] as const
export type OutputMenuTab = (typeof outputTabs)[number]

/** The four floating menus: the file menu of the top bar and the three of the toolbar. At most one is open. */
export function createMenus({ ui, session, shell, loading, navigation, edit }: App) {
  const state = session.shell

  const menus = {
    file: { menu: ui.fileMenu, button: ui.openButton, prepare: () => loading.refreshRecentFileList() },
    view: { menu: ui.viewMenu, button: ui.viewButton, prepare: () => navigation.updateViewSessionButtons() },
    select: { menu: ui.selectMenu, button: ui.selectButton, prepare: () => edit.refreshEditMenuState() },
    output: {
      menu: ui.outputMenu,
      button: ui.outputButton,
      prepare() {
        edit.refreshEditMenuState()
        selectOutputMenuTab(state.outputMenuTab)
      },
    },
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
    const { menu, button, prepare } = menus[name]
    const wasOpen = isShown(menu)
    closeFloatingMenus()
    if (wasOpen) return
    edit.setTransformPanelVisible(false)
    setShown(menu, true)
    prepare()
    setExpanded(button, true)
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

  function requireOpenModel(feature: string): boolean {
    closeFloatingMenus()
    if (session.loading.currentModel) return true
    shell.showToast(`请先打开3DM模型，再使用${feature}`)
    return false
  }

  function closeLayersAndFieldPanels() {
    ui.layersPanel.classList.remove('open')
    ui.fieldPanel.classList.remove('open')
    navigation.takeRoomBack()
  }

  function closeMenusOnOutsidePress({ target }: PointerEvent) {
    const element = target instanceof Element ? target : null
    if (isShown(ui.fileMenu) && !element?.closest('.file-picker')) {
      setShown(ui.fileMenu, false)
      setExpanded(ui.openButton, false)
    }
    if (toolbarMenus.some(isShown) && !element?.closest('.toolbar-menu-slot')) closeFloatingMenus()
  }

  function closePanelsOnShadePress() {
    if (isShown(ui.policyDocumentPanel)) {
      shell.closePolicyDocument()
    } else if (isShown(ui.privacyChoicePanel)) {
      shell.showToast(privacyChoiceReminder)
    } else {
      closeLayersAndFieldPanels()
      // Only who has had the tutorial before the eyes has seen it.
      if (isShown(ui.tutorialPanel)) shell.closeTutorial(true)
      shell.closeSidePanels()
    }
  }

  function wireMenus() {
    for (const [name, { button }] of Object.entries(menus))
      button.addEventListener('click', () => toggleMenu(name as keyof typeof menus))
    for (const name of outputTabs)
      tabs[name].button.addEventListener('click', () => selectOutputMenuTab(name))
    document.addEventListener('pointerdown', closeMenusOnOutsidePress)
    ui.scrim.addEventListener('click', closePanelsOnShadePress)
    announcePanel(ui.layersPanel, ui.layersButton)
    announcePanel(ui.fieldPanel, ui.fieldButton)
    announcePanel(ui.settingsPanel, ui.settingsButton)
  }

  /** Side panels are opened and closed from many places; their button always says which it is. */
  function announcePanel(panel: HTMLElement, button: HTMLElement) {
    const follow = new MutationObserver(() => setExpanded(button, panel.classList.contains('open')))
    follow.observe(panel, { attributeFilter: ['class'] })
  }

  return {
    closeFloatingMenus,
    anyFloatingMenuOpen,
    requireOpenModel,
    closeLayersAndFieldPanels,
    wireMenus,
  }
}

/** The privacy choice can only be left by choosing. */
export const privacyChoiceReminder = '请阅读政策后选择“同意并进入”或“不同意并退出”'

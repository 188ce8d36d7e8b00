/** What the folders above may call. */
export interface PageControlsServices {
  // Start-up, in the order in which start_up.ts calls these

  /** Puts the two-colour icons of the main features into their buttons. */
  mountFeatureIcons(): void

  /** Reads settings, check times and privacy choice from storage, and the network state from the web view. */
  readStoredState(): void

  /** Installs the window's guards that swallow the rest of a press which only closed a side panel. */
  installPressGuards(): void

  /** Installs every listener of the canvas, the markup layer, the quad views and the view titles. */
  installPointerListeners(): void

  /** Wires every button, field and window event. */
  wireControls(): void

  /** Gives the host's back button its page function. */
  installBackButton(): void

  /** Makes the next frame be drawn afresh after the page was hidden or the graphics context was lost. */
  installIdleFrameInvalidations(): void

  // Frames

  /** The browser is about to show a frame of the page: that of the model is drawn, or left for the next one. */
  runAnimationFrame(time: number): void

  /** Fits the drawing buffer and the cameras to the viewport element. */
  resizeViewport(): void

  // Settings and tutorial

  /** Shows the settings in their controls. */
  syncSettingsControls(): void

  openTutorial(): void

  /** The tutorial was closed by the user in this or an earlier session. */
  isTutorialSeen(): boolean

  // Privacy and online services

  /** Asks the host for the user's consent and keeps the page's copy in step with it. */
  syncPrivacyChoice(): void

  renderPrivacyStatus(): void

  openPrivacyChoice(): void

  renderOnlineCheckTimes(): void

  readNetworkState(): void

  runAutomaticNoticeCheck(): void
}

/** The loading screen and the question whether the open model may make room for a larger one. */
export const loadingElements = {
  loading: 'section',
  loadingPercent: 'strong',
  loadingTitle: 'h2',
  loadingDetail: 'p',
  progressBar: 'div',
  loadingStages: 'ol',
  loadingElapsed: 'p',
  loadingWaitPrompt: 'div',
  loadingWaitTitle: 'strong',
  loadingWaitMessage: 'p',
  cancelModelLoad: 'button',
  continueModelLoad: 'button',
  largeModelReleaseDialog: 'div',
  largeModelReleaseMessage: 'p',
  keepCurrentModel: 'button',
  releaseCurrentModel: 'button',
} as const

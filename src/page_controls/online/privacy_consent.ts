import { pageStorage, removeStoredText, writeStoredText } from '../../base/storage/storage.ts'
import {
  isAcceptanceStored,
  privacyPolicyVersion,
  privacyChoiceKey as storageKey,
} from '../../shell/core/privacy_acceptance.ts'
import type { ServiceRecord } from '../../shell/core/service_records.ts'
import { callOnlineService } from '../../shell/online/host_bridge.ts'
import type { App, Module } from '../app.ts'

export type PrivacyChoice = 'accepted' | 'withdrawn'

/** The page's own copy of the user's choice; the host keeps another. */
interface PrivacyChoiceRecord {
  choice: PrivacyChoice
  /** A choice counts only for the policy that the user read. */
  policyVersion: string
  /** Milliseconds since the epoch. */
  chosenAt: number
  /** The acceptance was taken over from the host. */
  restoredFromNative?: true
}

/**
 * Whether the user accepted the policy now in force. Where the host stores the choice, the host's word counts; the page
 * asks again rather than assume an acceptance that the host doesn't confirm.
 */
export function createPrivacyConsent({ session: { pageControls } }: Pick<App, 'session'>) {
  const privacyAccepted = () => pageControls.privacyChoice === 'accepted'

  function loadPrivacyChoice() {
    pageControls.privacyChoice = isAcceptanceStored() ? 'accepted' : ''
  }

  /** Takes over what the host says at start. */
  function syncPrivacyChoice(): boolean {
    const state = callOnlineService('getPrivacyConsentStateJson')
    if (state.code === 'not_configured') return privacyAccepted()
    const hostAccepted =
      state.ok === true && state.accepted === true && state.policyVersion === privacyPolicyVersion
    if (hostAccepted && !privacyAccepted()) keep('accepted', { restoredFromNative: true })
    if (!hostAccepted && privacyAccepted()) forget()
    return privacyAccepted()
  }

  /** Hands the choice to the host and keeps it here; a choice that the host doesn't confirm is none. */
  function storePrivacyChoice(choice: PrivacyChoice): boolean {
    const answer = callOnlineService('setPrivacyConsent', choice, privacyPolicyVersion)
    if (!isStored(answer)) {
      forget()
      return false
    }
    keep(choice)
    return true
  }

  /** A full storage only means that the user is asked again at the next start. */
  function keep(choice: PrivacyChoice, origin: Pick<PrivacyChoiceRecord, 'restoredFromNative'> = {}) {
    pageControls.privacyChoice = choice === 'accepted' ? choice : ''
    const record: PrivacyChoiceRecord = {
      choice,
      policyVersion: privacyPolicyVersion,
      chosenAt: Date.now(),
      ...origin,
    }
    const stored = writeStoredText(pageStorage(), storageKey, JSON.stringify(record))
    // An acceptance from before must not outlive its withdrawal.
    if (!stored && choice === 'withdrawn') removeStoredText(pageStorage(), storageKey)
  }

  function forget() {
    pageControls.privacyChoice = ''
    removeStoredText(pageStorage(), storageKey)
  }

  return { privacyAccepted, loadPrivacyChoice, syncPrivacyChoice, storePrivacyChoice } satisfies Module
}

/** A host without a store of its own leaves the choice to the page. "queued" is an answer still to come, no confirmation. */
function isStored(answer: ServiceRecord): boolean {
  if (answer.code === 'not_configured' || answer.code === 'consent_saved') return true
  return answer.ok === true && answer.code !== 'queued'
}

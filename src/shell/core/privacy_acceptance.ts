import { pageStorage, readStoredText } from '../../base/storage/storage.ts'

export const privacyPolicyVersion = '2026-09-15-v5'

/** Where the page keeps its own copy of the user's choice. */
export const privacyChoiceKey = 'tavik-privacy-choice-v1'

/** Whether that copy says that the user accepted the policy now in force. */
export function isAcceptanceStored(): boolean {
  try {
    const record = JSON.parse(readStoredText(pageStorage(), privacyChoiceKey) ?? 'null')
    return record?.choice === 'accepted' && record.policyVersion === privacyPolicyVersion
  } catch {
    return false
  }
}

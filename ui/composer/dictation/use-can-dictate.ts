import { useAccount } from "../../client/account-queries.ts";
import { useDictationStatus } from "../../client/dictation-queries.ts";
import { useDictationEngineFlag, useMacSpeechAvailable } from "../../client/mac-speech.ts";

/** Whether anything could write down what this person says. Admins learn by trying what is missing. */
export function useCanDictate(): boolean {
  const { data: status } = useDictationStatus();
  const { account } = useAccount();
  const usesBackend = useDictationEngineFlag();
  const mac = useMacSpeechAvailable();
  if (status?.enabled === false) return false;
  if (!usesBackend && mac !== false) return true;
  return status !== undefined && (status.source !== null || account?.role === "admin");
}

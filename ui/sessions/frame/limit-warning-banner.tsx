/*
 * Shows the live limit warning with a way to the usage settings, until the person dismisses that
 * message.
 */
import type { LimitWarning } from "@velmora/protocol/limits";
import { useState } from "react";
import { useOpenSettings } from "../../client/settings-address.ts";
import { TextButton } from "../../kit/text-button.tsx";
import { DismissibleNotice } from "./dismissible-notice.tsx";

/** Says that the person has nearly used up what an admin allows them. */
export function LimitWarningBanner({ warning }: { warning: LimitWarning | null }) {
  // Holds the dismissed text and not a flag, so a warning with other wording shows again. It lives
  // as long as the component: a remount forgets it.
  const [dismissed, setDismissed] = useState<string | null>(null);
  const openSettings = useOpenSettings();
  if (!warning || warning.message === dismissed) return null;
  return (
    <DismissibleNotice
      tone="warning"
      action={<TextButton onClick={() => openSettings("usage")}>Usage</TextButton>}
      onDismiss={() => setDismissed(warning.message)}
    >
      {warning.message}
    </DismissibleNotice>
  );
}

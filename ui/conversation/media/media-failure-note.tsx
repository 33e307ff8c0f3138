/*
 * Shows a media failure as a status line with an icon that fits its kind. For a setup failure, an
 * admin also gets a button that opens the settings; everybody else sees the text alone.
 */
import { Ban, CircleAlert } from "lucide-react";
import { useAccount } from "../../client/account-queries.ts";
import { useOpenSettings } from "../../client/settings-address.ts";
import { Icon } from "../../kit/icon.tsx";
import { TextButton } from "../../kit/text-button.tsx";
import type { MediaFailure } from "./media-failure.ts";

/**
 * Needs an entry for each kind of MediaFailure; null draws no icon.
 */
const icons = { stopped: null, refused: Ban, setup: CircleAlert, failed: CircleAlert };

export function MediaFailureNote({ failure: { kind, text } }: { failure: MediaFailure }) {
  const { account } = useAccount();
  const openSettings = useOpenSettings();
  const icon = icons[kind];
  return (
    <div role="status" className="flex items-start gap-2 text-secondary">
      {icon && <Icon icon={icon} className="mt-0.5 text-muted" />}
      <p className="min-w-0 wrap-anywhere">
        {text}
        {kind === "setup" && account?.role === "admin" && (
          <>
            {" "}
            <TextButton onClick={() => openSettings("image-providers")}>Fix in Settings</TextButton>
          </>
        )}
      </p>
    </div>
  );
}

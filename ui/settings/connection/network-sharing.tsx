/*
 * Shows and controls the sharing of this computer's backend on the network. The state comes from
 * `useNetworkShare`, and the changes write their answers back to the same cache entry, so the
 * switch, the addresses and the buttons follow from `share` instead of being set by hand. Turning
 * on, changing the port and changing the password go through one `ShareDialog`; turning off and
 * signing everyone out act from here, with a confirmation where devices would lose their sign-in.
 */
import type { NetworkShare } from "@velmora/protocol/accounts";
import { useState } from "react";
import { toast } from "sonner";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { ConfirmDialog } from "../../kit/confirm-dialog.tsx";
import { CopyButton } from "../../kit/copy-button.tsx";
import { Switch } from "../../kit/switch.tsx";
import { settingMeta } from "../setting-meta.ts";
import { SettingRow } from "../setting-row.tsx";
import { SettingsSection } from "../settings-section.tsx";
import {
  changeNetworkShare,
  signInCountText,
  signOutNetwork,
  useNetworkShare,
} from "./network-share.ts";
import { ShareDialog, type ShareStep } from "./share-dialog.tsx";

/** Lets the person's other devices use the backend of this computer. */
export function NetworkSharing() {
  const share = useNetworkShare();
  const { label, description } = settingMeta("connection.share");
  // Closing changes only `open`, so the dialog keeps its step, and with it its texts, until the
  // next question is asked.
  const [dialog, setDialog] = useState<{ step: ShareStep; open: boolean; key: number }>({
    step: "on",
    open: false,
    key: 0,
  });
  // Nothing is shown until the first status has arrived.
  if (!share) return null;
  // The raised key remounts the dialog, which reads its starting port and what to ask only on
  // mount. Opening "port" and then "password" takes the key from 0 to 1 to 2, so nothing typed in
  // the first shows up in the second.
  const ask = (step: ShareStep) => setDialog(({ key }) => ({ step, open: true, key: key + 1 }));

  return (
    <SettingsSection id="connection.share" title={label} description={description}>
      <ShareSwitch share={share} onTurnOn={() => ask("on")} />
      {share.enabled && share.listening && <Addresses addresses={share.addresses} />}
      {share.enabled && (
        <div className="flex flex-wrap gap-2">
          <Button onClick={() => ask("port")}>Change port…</Button>
          <Button onClick={() => ask("password")}>Change password…</Button>
          <SignOutButton share={share} />
        </div>
      )}
      <ShareDialog
        key={dialog.key}
        step={dialog.step}
        share={share}
        open={dialog.open}
        onOpenChange={(open) => setDialog((state) => ({ ...state, open }))}
      />
    </SettingsSection>
  );
}

/**
 * For port 7340 and two sign-ins the end reads "2 sign-ins from the network."; with none it is "No
 * device is signed in." While not listening, port and username are left out, as they would lead
 * nowhere.
 */
function shareDetail({ listening, port, username, signedIn }: NetworkShare): string {
  if (!listening) return "Not reachable right now.";
  const devices = signedIn
    ? `${signInCountText(signedIn)} from the network.`
    : "No device is signed in.";
  return `On port ${port}. Sign in as ${username} with the password you chose. ${devices}`;
}

function ShareSwitch({ share, onTurnOn }: { share: NetworkShare; onTurnOn: () => void }) {
  // Only `run` is taken, since the row's error line is used for `share.error`, the fault that the
  // status itself reports.
  const { run } = useActionError({ toast: true });
  const [asking, setAsking] = useState(false);
  const stop = () =>
    run(async () => {
      // Awaited first, so a failed change skips the success message.
      await changeNetworkShare({ enabled: false });
      toast.success("Velmora is no longer shared on your network.");
    });
  // The switch shows `share.enabled`, not the press. Turning on merely opens the dialog, so
  // cancelling there leaves the switch off with nothing to undo. Turning off asks first only if
  // someone is signed in.
  const toggle = (on: boolean) => {
    if (on) onTurnOn();
    else if (share.signedIn > 0) setAsking(true);
    else void stop();
  };
  return (
    <SettingRow
      id="connection.shareSwitch"
      error={share.enabled && share.error}
      detail={share.enabled && <p className="text-sm text-secondary">{shareDetail(share)}</p>}
    >
      {(label) => (
        <>
          <Switch {...label} checked={share.enabled} onCheckedChange={toggle} />
          <ConfirmDialog
            open={asking}
            onOpenChange={setAsking}
            title="Stop sharing on your network?"
            description={`${signInCountText(share.signedIn)} on other devices ${share.signedIn === 1 ? "is" : "are"} signed out, and they can’t reach Velmora here until you share it again.`}
            confirmLabel="Stop sharing"
            onConfirm={stop}
          />
        </>
      )}
    </SettingRow>
  );
}

/**
 * The address doubles as the React key, so the list must not hold duplicates.
 */
function Addresses({ addresses }: { addresses: readonly string[] }) {
  return (
    <div className="flex flex-col gap-1.5">
      {addresses.map((address) => (
        <div
          key={address}
          className="flex h-8 items-center gap-2 rounded-md bg-fill-ghost-hover pr-1 pl-2.5"
        >
          <span className="min-w-0 flex-1 truncate font-mono text-sm select-text">{address}</span>
          <CopyButton text={address} label={`Copy ${address}`} size="xs" />
        </div>
      ))}
      <p className="text-sm text-muted">
        Open one of these in a browser on the other device, or choose this computer under “Found on
        your network” in the Velmora app there.
      </p>
    </div>
  );
}

/**
 * Has its own confirmation state, apart from that of the switch. The answer to `signOutNetwork`
 * updates the count in `share`, and a count of zero disables the button.
 */
function SignOutButton({ share }: { share: NetworkShare }) {
  const { run } = useActionError({ toast: true });
  const [asking, setAsking] = useState(false);
  return (
    <>
      <Button disabled={share.signedIn === 0} onClick={() => setAsking(true)}>
        Sign everyone out
      </Button>
      <ConfirmDialog
        open={asking}
        onOpenChange={setAsking}
        title="Sign everyone out?"
        description="Every browser and app on the network signed in to Velmora here is signed out. They can sign in again with the password."
        confirmLabel="Sign everyone out"
        onConfirm={() => run(signOutNetwork)}
      />
    </>
  );
}

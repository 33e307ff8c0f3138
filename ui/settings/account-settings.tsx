/*
 * Shows the account settings, split by how the app runs. The profile and the person's own
 * instructions appear in both cases; local mode then adds the screen lock, while a server account
 * adds remote access, credentials and devices.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { useAccount } from "../client/account-queries.ts";
import { isLocalMode } from "../client/auth-flags.ts";
import { passkeysAvailable } from "../client/passkeys.ts";
import { AccountSection } from "./account/account-section.tsx";
import { DevicesSection } from "./account/devices-section.tsx";
import { IdentitiesSection } from "./account/identities-section.tsx";
import { OwnInstructionsSection } from "./account/own-instructions-section.tsx";
import { PasskeysSection } from "./account/passkeys-section.tsx";
import { ProfileSection } from "./account/profile-section.tsx";
import { ScreenLockSettings } from "./account/screen-lock-settings.tsx";
import { SignInsSection } from "./account/sign-ins-section.tsx";
import { SettingsSection } from "./settings-section.tsx";
import { SwitchSetting } from "./switch-setting.tsx";
import { usePrefSetting } from "./use-pref-setting.ts";

/** The person's profile, how models answer them, and the ways into their account. */
export function AccountSettings() {
  const { account } = useAccount();
  // Nothing is drawn until the account is there, so the sections below can take it as given.
  if (!account) return null;
  return (
    <>
      <ProfileSection account={account} />
      <OwnInstructionsSection />
      {isLocalMode() ? <ScreenLockSettings /> : <ServerSections account={account} />}
    </>
  );
}

/**
 * A component of its own so that its preference hook runs only for a server account. Called
 * straight from the branch above, the hook would be conditional, which React forbids. The hook
 * sits inside the markup here but still runs on each render. The passkey section depends on a
 * further check, as not every client can use passkeys.
 */
function ServerSections({ account }: { account: UserSummary }) {
  return (
    <>
      <SettingsSection title="Session access">
        <SwitchSetting
          id="remoteControl"
          setting={usePrefSetting<boolean>(["remoteControl"])}
          unset
        />
      </SettingsSection>
      <AccountSection account={account} />
      {passkeysAvailable() && <PasskeysSection />}
      <IdentitiesSection />
      <SignInsSection />
      <DevicesSection />
    </>
  );
}

/*
 * Lays out the admin page for the server: updates, accounts and identity providers. Only the
 * sign-up choice is wired up here.
 */
import type { SignupPolicy } from "@velmora/protocol/settings";
import { SelectSetting } from "../choice-setting.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { useServerSetting } from "../use-server-setting.ts";
import { IdentityProvidersSection } from "./server/identity-providers-section.tsx";
import { ServerUpdatesSection } from "./server/server-updates-section.tsx";

/**
 * The const assertion keeps the values as literals, so they can be checked against SignupPolicy.
 */
const SIGNUP_OPTIONS = [
  { value: "invite", label: "Invite only" },
  { value: "open", label: "Open, with approval" },
] as const;

export function ServerSettings() {
  // The path matches the id "server.signup" below, and "invite" stands in while nothing is set.
  const signup = useServerSetting<SignupPolicy>(["server", "signup"]);
  return (
    <>
      <ServerUpdatesSection />
      <SettingsSection title="Accounts">
        <SelectSetting<SignupPolicy>
          id="server.signup"
          setting={signup}
          unset="invite"
          options={SIGNUP_OPTIONS}
        />
      </SettingsSection>
      <IdentityProvidersSection />
    </>
  );
}

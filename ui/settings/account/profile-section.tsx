/*
 * Puts together the Profile section, with the phone pairing button in its header. The account is
 * passed down to the rows; PersonalizationRows gets only the name, which it uses as a placeholder.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { SettingsSection } from "../settings-section.tsx";
import { AvatarRow } from "./avatar-row.tsx";
import { NameRow } from "./name-row.tsx";
import { PersonalizationRows } from "./personalization-rows.tsx";
import { PhonePairingButton } from "./phone-pairing-button.tsx";
import { SafeguardsRow } from "./safeguards-row.tsx";

export function ProfileSection({ account }: { account: UserSummary }) {
  return (
    <SettingsSection title="Profile" action={<PhonePairingButton />}>
      <AvatarRow account={account} />
      <NameRow account={account} />
      <PersonalizationRows name={account.name} />
      <SafeguardsRow account={account} />
    </SettingsSection>
  );
}

/*
 * Chooses the skills, connectors and plugins panels by the person's role and hands them to the
 * frame that shows them. Admins get the editable connector page and plugins; everybody else gets
 * read-only forms of both.
 */
import { useAccount } from "../client/account-queries.ts";
import { useSettings } from "../client/settings-queries.ts";
import { CustomizeFrame } from "../library/customize-frame.tsx";
import { AdminConnectorsPage } from "../settings/admin/admin-connectors-page.tsx";
import { ConnectorListReadOnly } from "../settings/admin/connector-list-read-only.tsx";
import { ConnectorsSettings } from "../settings/admin/connectors-settings.tsx";
import { PluginsSettings } from "../settings/admin/plugins-settings.tsx";
import { SkillsSettings } from "../settings/skills-settings.tsx";

/** Shows everybody the settings pages about what extends the assistant, as far as they concern them. */
export default function CustomizePage() {
  const { account } = useAccount();
  const { settings } = useSettings();
  // Also false while the account is still unknown, but no panel is built then, so an admin doesn't
  // first see the read-only ones.
  const isAdmin = account?.role === "admin";
  // Stays empty until both account and settings are there; the frame has to cope with that.
  const panels = account &&
    settings && {
      skills: <SkillsSettings />,
      connectors: (
        <>
          {isAdmin ? <AdminConnectorsPage /> : <ConnectorListReadOnly />}
          <ConnectorsSettings />
        </>
      ),
      plugins: <PluginsSettings readOnly={!isAdmin} />,
    };
  return <CustomizeFrame panels={panels} />;
}

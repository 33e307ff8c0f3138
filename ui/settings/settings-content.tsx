import { useNavigate } from "@tanstack/react-router";
import { useAccount } from "../client/account-queries.ts";
import { useIsNarrow } from "../client/narrow-window.ts";
import { usePrefs } from "../client/prefs-queries.ts";
import { useSettings } from "../client/settings-queries.ts";
import type { SettingsPageInfo } from "../client/settings-sections.ts";
import { NarrowSettings } from "./narrow-settings.tsx";
import { SettingsPane } from "./settings-pane.tsx";
import { WideSettings } from "./wide-settings.tsx";

export interface SettingsContentProps {
  page: SettingsPageInfo;
  /** The list of pages, where there is no room for it beside a page. */
  list: boolean;
  admin: boolean;
  /** The setting to show and light up. */
  row?: string;
  onClose: () => void;
}

export function SettingsContent({ page, list, admin, row, onClose }: SettingsContentProps) {
  const isNarrow = useIsNarrow();
  const navigate = useNavigate();
  const { data: snapshot } = useSettings();
  const { prefs } = usePrefs();
  const { account } = useAccount();

  const forgetRow = () =>
    void navigate({
      to: ".",
      search: ((before: object) => ({ ...before, row: undefined })) as never,
      replace: true,
    });

  const Layout = isNarrow ? NarrowSettings : WideSettings;
  return (
    <Layout page={page} list={list} admin={admin} onClose={onClose}>
      {/* Made anew for each page, so that it opens at its top. */}
      <SettingsPane
        key={page.id}
        pageId={page.id}
        errors={snapshot && prefs && account ? snapshot.errors : undefined}
        row={row}
        onRowShown={forgetRow}
      />
    </Layout>
  );
}

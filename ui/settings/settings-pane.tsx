/*
 * Renders the page for an id inside the scrolling container, or a spinner until the settings have
 * loaded. Errors from the settings files stand above the page, within the same error boundary but
 * outside Suspense, so they are visible while the page's code still loads.
 */
import type { SettingsSnapshot } from "@velmora/protocol/workspaces";
import { Suspense, useState } from "react";
import { ErrorBoundary } from "../kit/error-boundary.tsx";
import { Spinner } from "../kit/spinner.tsx";
import { SettingsFileErrors } from "./settings-file-errors.tsx";
import { SETTINGS_PAGES } from "./settings-pages.ts";
import { useScrollToSettingRow } from "./use-scroll-to-setting-row.ts";

export interface SettingsPaneProps {
  pageId: string;
  /** Those of the settings files; absent until all is loaded that pages rely on. */
  errors?: SettingsSnapshot["errors"];
  row?: string;
  onRowShown: () => void;
}

const loading = (
  <div className="grid h-40 place-items-center text-muted">
    <Spinner size="md" label="Loading settings" />
  </div>
);

/** One page of the settings, which scrolls. */
export function SettingsPane({ pageId, errors, row, onRowShown }: SettingsPaneProps) {
  // State rather than a ref object, because setting it renders again and so hands the mounted
  // element to the scrolling hook.
  const [pane, setPane] = useState<HTMLDivElement | null>(null);
  // The row is held back until the errors are present, as no page is rendered before then.
  useScrollToSettingRow(pane, errors && row, onRowShown);
  const Page = SETTINGS_PAGES[pageId];

  return (
    <div
      ref={setPane}
      data-settings-pane=""
      className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-7 pb-10 narrow:px-4"
    >
      {errors && Page ? (
        <ErrorBoundary title="This page couldn’t be shown">
          <SettingsFileErrors errors={errors} />
          <Suspense fallback={loading}>
            <div className="flex min-h-full flex-col gap-7">
              <Page />
            </div>
          </Suspense>
        </ErrorBoundary>
      ) : (
        loading
      )}
    </div>
  );
}

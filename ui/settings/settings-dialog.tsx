import { useSearch } from "@tanstack/react-router";
import { useState } from "react";
import { useAccount } from "../client/account-queries.ts";
import { useAppInfo } from "../client/app-info.ts";
import { useCloseSettings } from "../client/settings-address.ts";
import { settingsSectionById } from "../client/settings-sections.ts";
import { DialogRoot } from "../kit/dialog.tsx";
import { DialogFrame } from "../kit/dialog-frame.tsx";
import { SettingsContent } from "./settings-content.tsx";

/** All settings, over whatever page the person is on. Its state is the address, so links lead here. */
export function SettingsDialog() {
  const { settings, row } = useSearch({ strict: false }) as { settings?: string; row?: string };
  const close = useCloseSettings();
  // The sections ask what the backend can do.
  useAppInfo();
  const isAdmin = useAccount().account?.role === "admin";

  const isOpen = settings !== undefined;
  // While the dialog closes, it goes on showing the page that it had.
  const [lastPage, setLastPage] = useState("");
  if (isOpen && settings !== lastPage) setLastPage(settings);
  const page = isOpen ? settings : lastPage;

  return (
    <DialogRoot open={isOpen} onOpenChange={(open) => !open && close()}>
      <DialogFrame
        aria-label="Settings"
        className="h-[min(720px,calc(100dvh-32px))] w-250 overflow-hidden narrow:top-0 narrow:left-0 narrow:size-full narrow:max-h-full narrow:max-w-full narrow:translate-0 narrow:rounded-none"
      >
        <SettingsContent
          page={settingsSectionById(page, isAdmin)}
          list={page === ""}
          admin={isAdmin}
          row={isOpen ? row : undefined}
          onClose={close}
        />
      </DialogFrame>
    </DialogRoot>
  );
}

/*
 * Lets a person upload, change or remove their profile photo. A visible button clicks a hidden
 * file input; the chosen file is checked, uploaded, and its blob then stored on the account.
 * Upload and removal share one error handler, so either failure shows on the row.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { type ChangeEvent, useRef, useState } from "react";
import { uploadFile } from "../../client/upload-file.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Button } from "../../kit/button.tsx";
import { SettingRow } from "../setting-row.tsx";
import { ProfilePhoto } from "./profile-photo.tsx";
import { updateAccount } from "./update-account.ts";

/**
 * Used twice: to filter the file chooser and to check the file afterwards.
 */
const types = ["image/png", "image/jpeg", "image/gif", "image/webp"];
/**
 * 5 × 1024 × 1024 is 5,242,880 bytes; a file of exactly that size still passes.
 */
const maxBytes = 5 * 1024 * 1024;

/**
 * Throws instead of returning a result, so it has to run inside the error handler, where the
 * message reaches the row.
 */
function checkPicture({ type, size }: File): void {
  // The chooser's filter is only a hint that people can switch off, so the type is checked again.
  if (!types.includes(type)) throw new Error("Choose a PNG, JPEG, GIF or WebP image.");
  if (size > maxBytes) throw new Error("That image is larger than 5 MB.");
}

export function AvatarRow({ account }: { account: UserSummary }) {
  const chooser = useRef<HTMLInputElement>(null);
  const { error, run } = useActionError();
  const [uploading, setUploading] = useState(false);

  const choose = async (event: ChangeEvent<HTMLInputElement>) => {
    // Taken out before the input is cleared, because clearing also empties its file list.
    const [file] = event.target.files ?? [];
    // So that the same file can be chosen again.
    event.target.value = "";
    // Closing the chooser without a file ends here.
    if (!file) return;
    setUploading(true);
    // The order keeps the old photo until the end: a refused file is never uploaded, and a failed
    // upload leaves the account as it was.
    await run(async () => {
      checkPicture(file);
      const { blob } = await uploadFile(file, file.type);
      await updateAccount({ avatar: blob });
    });
    setUploading(false);
  };

  return (
    <SettingRow id="profile.avatar" error={error}>
      <div className="flex items-center gap-2">
        {account.avatar && (
          <Button variant="ghost" onClick={() => run(() => updateAccount({ avatar: null }))}>
            Remove
          </Button>
        )}
        <Button loading={uploading} onClick={() => chooser.current?.click()}>
          {account.avatar ? "Change" : "Upload"}
        </Button>
        <input
          ref={chooser}
          type="file"
          hidden
          accept={types.join()}
          aria-label="Profile photo"
          onChange={choose}
        />
        <span className="ml-2">
          <ProfilePhoto account={account} />
        </span>
      </div>
    </SettingRow>
  );
}

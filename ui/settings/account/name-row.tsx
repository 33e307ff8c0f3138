/*
 * Edits the account's name in a text field that saves by itself. Typing goes through
 * useDebouncedText, whose set calls updateAccount inside run, and run's error is shown on the row.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { useActionError } from "../../client/use-action-error.ts";
import { TextInput } from "../../kit/text-input.tsx";
import { SettingRow } from "../setting-row.tsx";
import { useDebouncedText } from "../use-debounced-text.ts";
import { updateAccount } from "./update-account.ts";

export function NameRow({ account }: { account: UserSummary }) {
  const { error, run } = useActionError();
  const text = useDebouncedText({
    value: account.name,
    set: (name) =>
      run(async () => {
        // Thrown inside run so that it reaches the row like a failed save. A name of spaces alone
        // trims to "" and is never sent.
        if (!name.trim()) throw new Error("Enter your name.");
        await updateAccount({ name });
      }),
  });
  return (
    <SettingRow id="profile.name" error={error}>
      {(label) => (
        <TextInput
          {...label}
          {...text}
          placeholder="Your name"
          maxLength={80}
          autoComplete="name"
          className="w-64 narrow:w-full"
        />
      )}
    </SettingRow>
  );
}

/*
 * Edits the limits of one person in a dialog, below meters of what they have used so far. The
 * person's own limits become a form once, on mount; the fields and the switch then replace parts
 * of that form, and saving turns it back into limits for the server. An amount that can't be read
 * stops the save before any call is made. After a successful save the cached limits and users are
 * marked stale and the dialog closes.
 */
import {
  LIMIT_KEYS,
  type LimitKey,
  type LimitsSettings,
  type PersonLimits,
} from "@velmora/protocol/limits";
import { useId, useState } from "react";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { Switch } from "../../kit/switch.tsx";
import { isValidEntry, limitFormFromOwn, limitsFromForm } from "./limit-form.ts";
import { LimitMeter } from "./limit-meter.tsx";
import { OwnLimitField } from "./own-limit-field.tsx";

interface PersonLimitsDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  person: PersonLimits;
  /** What holds for those who have no limits of their own. */
  system: LimitsSettings;
}

export function PersonLimitsDialog({
  open,
  onOpenChange,
  person,
  system,
}: PersonLimitsDialogProps) {
  const { id, name, status, own } = person;
  // Only the first render reads own, so fresh figures for the person don't overwrite what is being
  // typed. Starting over from newer limits takes a new mount, which the caller gets by changing
  // the key.
  const [form, setForm] = useState(() => limitFormFromOwn(own));
  // The limit that held up the last try to save. It stays set until a later save gets past the
  // check, but its field is marked only while the entry is still invalid, so the message goes as
  // soon as the amount is right.
  const [problem, setProblem] = useState<LimitKey>();
  const [pending, setPending] = useState(false);
  const { run } = useActionError({ toast: true });
  // Ties the visible words "No limits for this person" to the switch as its accessible name.
  const exempt = useId();

  const save = async () => {
    const made = limitsFromForm(form);
    // The form yields either limits or the key of a limit that is wrong, and the latter ends here
    // with the dialog open.
    if ("problem" in made) return setProblem(made.problem);
    setProblem(undefined);
    setPending(true);
    const saved = await run(() => rpcClient.call("users.update", { id, limits: made.limits }));
    setPending(false);
    // After a failure the dialog stays open with everything typed, ready for another try.
    if (!saved) return;
    // Users are refreshed along with limits, since the change was made to the user. Neither is
    // waited for, so the dialog closes at once.
    for (const queryKey of [queryKeys.limits, queryKeys.users]) {
      void queryClient.invalidateQueries({ queryKey });
    }
    onOpenChange(false);
  };

  // A wrong amount holds up saving even where no limit counts, so it has to be seen.
  const shown = LIMIT_KEYS.filter((key) => !form.exempt || key === problem);
  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={`Limits for ${name}`}
      description="Change what applies to this person alone. Everything else follows the limits for everyone."
      width={480}
      submitLabel="Save"
      pending={pending}
      onSubmit={save}
    >
      {status.rows.length > 0 && (
        <div className="flex flex-col gap-3 [&>*+*]:border-t [&>*+*]:border-subtle [&>*+*]:pt-3">
          {status.rows.map((row) => (
            <LimitMeter key={row.key} row={row} />
          ))}
        </div>
      )}
      <div className="flex items-center gap-4">
        <div className="min-w-0 flex-1">
          <span id={exempt} className="font-name">
            No limits for this person
          </span>
          <p className="text-sm text-muted">
            For an account that must not be stopped, such as a shared service account.
          </p>
        </div>
        <Switch
          aria-labelledby={exempt}
          checked={form.exempt}
          onCheckedChange={(on) => setForm({ ...form, exempt: on })}
        />
      </div>
      {shown.map((key) => (
        <OwnLimitField
          key={key}
          limit={key}
          name={name}
          system={system}
          entry={form.entries[key]}
          invalid={key === problem && !isValidEntry(key, form.entries[key])}
          onChange={(entry) => setForm({ ...form, entries: { ...form.entries, [key]: entry } })}
        />
      ))}
    </FormDialog>
  );
}

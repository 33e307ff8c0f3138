/*
 * Asks for the kind, name, address and optional key of a server and adds it through the given
 * family. The family supplies the kinds to choose from, the call that saves, and the query to
 * refresh, so the same dialog serves different sorts of servers. Choosing a kind fills in its
 * suggested name and address, and submitting checks the input, saves it and closes the dialog only
 * on success.
 */
import { useState } from "react";
import { toast } from "sonner";
import { queryClient } from "../../client/query-client.ts";
import { useActionError } from "../../client/use-action-error.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { Select } from "../../kit/select.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import type { PersonalServer } from "./personal-server-row.tsx";
import type { ServerFamily, ServerKind } from "./personal-servers.ts";

interface AddServerDialogProps<Server extends PersonalServer> {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  title: string;
  /** Of the choice among the family's kinds. */
  kindLabel: string;
  /**
   * Needs at least one kind, as the first one fills the form at the start.
   */
  family: ServerFamily<Server>;
}

/** Adds a server of this computer or its network. Needs a new `key` at each opening. */
export function AddServerDialog<Server extends PersonalServer>(
  props: AddServerDialogProps<Server>,
) {
  const { open, onOpenChange, title, kindLabel, family } = props;
  // This and the states below take their starting values only on mount, which is why each opening
  // needs a new `key`.
  const [kind, setKind] = useState(family.kinds[0] as ServerKind);
  const [name, setName] = useState(kind.label);
  const [address, setAddress] = useState(kind.baseUrl);
  const [apiKey, setApiKey] = useState("");
  const [isAdding, setIsAdding] = useState(false);
  const { error, run } = useActionError();

  // Changes the kind and carries over its suggestions, field by field. An id that isn't in the
  // family changes nothing.
  const choose = (id: string) => {
    const next = family.kinds.find((each) => each.id === id);
    if (!next) return;
    // What the person typed stays.
    if (name === kind.label) setName(next.label);
    // An address that still equals the old suggestion is replaced by the new one; an edited
    // address is kept, even if the name is replaced.
    if (address === kind.baseUrl) setAddress(next.baseUrl);
    setKind(next);
    // Forgets what was wrong with the other kind.
    void run(() => {});
  };
  const add = async () => {
    setIsAdding(true);
    // The check runs inside `run` so that its message reaches the form's error in the same way as
    // a failed save.
    const worked = await run(async () => {
      if (!name.trim() || !/^https?:$/.test(URL.parse(address.trim())?.protocol ?? ""))
        throw new Error("Enter a name and an http:// or https:// address.");
      // A key typed for one kind stays in the state when its field is hidden, so it is dropped
      // here for kinds that take none. An empty key is left out of the call altogether.
      const key = kind.takesKey ? apiKey.trim() : "";
      const saved = await family.add({
        kind: kind.id,
        name: name.trim(),
        baseUrl: address,
        ...(key && { apiKey: key }),
      });
      // Uses the name in the answer, not the one typed.
      toast.success(`Added ${saved.name}`);
      // Reloads the lists kept under the family's key, so the new server appears in them; the
      // dialog doesn't wait for that.
      queryClient.invalidateQueries({ queryKey: family.queryKey });
    });
    setIsAdding(false);
    // After a failure the dialog stays open with what was entered, ready for another try.
    if (worked) onOpenChange(false);
  };

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      width={480}
      title={title}
      description="On this computer or its network. Only you see its models, while this computer is connected."
      submitLabel="Add"
      pending={isAdding}
      onSubmit={add}
      error={error}
    >
      <Field label={kindLabel} description={kind.help}>
        <Select
          variant="field"
          options={family.kinds.map(({ id, label }) => ({ value: id, label }))}
          value={kind.id}
          onValueChange={choose}
        />
      </Field>
      <Field label="Name">
        <TextInput value={name} onChange={(event) => setName(event.target.value)} />
      </Field>
      <Field label="Address" description="As this computer reaches it.">
        <TextInput
          inputMode="url"
          spellCheck={false}
          value={address}
          onChange={(event) => setAddress(event.target.value)}
        />
      </Field>
      {kind.takesKey && (
        <Field
          label="API key"
          description="Optional. Only needed if the server asks for one; kept as your own secret."
        >
          <TextInput
            type="password"
            autoComplete="off"
            placeholder="Optional"
            value={apiKey}
            onChange={(event) => setApiKey(event.target.value)}
          />
        </Field>
      )}
    </FormDialog>
  );
}

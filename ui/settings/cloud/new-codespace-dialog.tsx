/*
 * Collects a repository, branch, machine and idle timeout, and creates a codespace from them.
 * Leaving a text field normalises the repository and, if it is well formed, sets `asked`, which
 * makes `useMachines` fetch the machines for that pair. On submit the fields go through `schema`
 * and then to the server, while `Progress` counts the time. Success closes the dialog before
 * telling `onCreated`; either outcome invalidates the codespace list.
 */
import { useQuery } from "@tanstack/react-query";
import type { CodespaceSummary } from "@velmora/protocol/codespaces";
import { useState } from "react";
import { toast } from "sonner";
import { z } from "zod";
import { describeError } from "../../client/describe-error.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Dialog, DialogClose, DialogFooter, DialogRoot } from "../../kit/dialog.tsx";
import { Field } from "../../kit/field.tsx";
import { Select } from "../../kit/select.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { isRepository, repositoryOf } from "./repository-text.ts";

/**
 * The values are strings because the select works with strings; `schema` turns the chosen one into
 * a number. `as const` keeps them as literals, from which the type of the `timeout` state is
 * derived.
 */
const timeouts = [
  { value: "5", label: "5 minutes" },
  { value: "15", label: "15 minutes" },
  { value: "30", label: "30 minutes" },
  { value: "60", label: "1 hour" },
  { value: "120", label: "2 hours" },
  { value: "240", label: "4 hours" },
] as const;

/**
 * The limit of 250 applies to the trimmed branch, and an empty branch passes. The coercion makes
 * the timeout "30" the number 30 before it is sent.
 */
const schema = z.object({
  repo: z.string().refine(isRepository, "Enter a repository as owner/repo."),
  ref: z.string().trim().max(250),
  machine: z.string().min(1, "Choose a machine."),
  idleTimeoutMinutes: z.coerce.number(),
});

export interface NewCodespaceDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Called after a successful creation only, once `onOpenChange(false)` has already run.
   */
  onCreated?: (codespace: CodespaceSummary) => void;
}

export function NewCodespaceDialog({ open, onOpenChange, onCreated }: NewCodespaceDialogProps) {
  const [repo, setRepo] = useState("");
  const [ref, setRef] = useState("");
  const [machine, setMachine] = useState("");
  // Inside this component `setTimeout` is this state setter and hides the global timer function.
  const [timeout, setTimeout] = useState<(typeof timeouts)[number]["value"]>("30");
  // Set again at each valid submit, so a second attempt counts from 0:00 and not from the first
  // one's start.
  const [startedAt, setStartedAt] = useState(0);
  /** What the machines were last asked for: a repository that is still being typed has none. */
  const [asked, setAsked] = useState({ repo: "", ref: "" });
  const machines = useMachines(asked);
  const offered = machines.data ?? [];
  // The person's pick holds only while it is among the machines on offer; otherwise the first one
  // stands in. With "small" and "large" on offer and "huge" picked for an earlier repository,
  // "small" is chosen. With none on offer the result is empty, which `schema` refuses with "Choose
  // a machine."
  const chosenMachine = (offered.find(({ name }) => name === machine) ?? offered[0])?.name ?? "";

  const { errors, pending, onSubmit } = useValidatedForm(schema, {}, async (valid) => {
    setStartedAt(Date.now());
    try {
      // `ref` is taken out so that it can be left out of the request altogether when empty,
      // instead of being sent as an empty string.
      const { ref: branch, ...rest } = valid;
      const created = await rpcClient.call("codespaces.create", {
        ...rest,
        ...(branch && { ref: branch }),
      });
      toast.success(`${created.displayName} is ready.`);
      onOpenChange(false);
      onCreated?.(created);
    } catch (failure) {
      toast.error(`Creating the codespace failed: ${describeError(failure).message}`);
      // Thrown on after the toast so that the form hook sees a failed submit and not a completed
      // one.
      throw failure;
    } finally {
      // Runs after a failure as well, so the list reflects whatever the server holds then. It is
      // not awaited, so the form does not wait for the refetch.
      void queryClient.invalidateQueries({ queryKey: queryKeys.codespaces });
    }
  });

  const ask = () => {
    const normalised = repositoryOf(repo);
    setRepo(normalised);
    // Half-typed text such as "acme" fails the test and sends no request. The branch is trimmed
    // here so that spaces around it do not make a different query key.
    if (isRepository(normalised)) setAsked({ repo: normalised, ref: ref.trim() });
  };
  // Shared by both text fields: the machines are asked for on leaving either one, not at each
  // keystroke.
  const input = { spellCheck: false, autoComplete: "off", autoCapitalize: "off", onBlur: ask };
  // The form's own message comes first; a failed machine request shows in the same place when
  // there is none.
  const machineError =
    errors.machine ?? (machines.error ? describeError(machines.error).message : undefined);

  // The repository is normalised again for the submit, since Enter submits the form without the
  // field losing focus.
  return (
    // It may be closed while GitHub works: the creation goes on, and a notice tells its end.
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title="New codespace"
        description="A cloud machine on GitHub with the repository checked out. It stops after the idle timeout and runs at most 12 hours at a time."
        width={480}
      >
        <form
          noValidate
          onSubmit={onSubmit({
            repo: repositoryOf(repo),
            ref,
            machine: chosenMachine,
            idleTimeoutMinutes: timeout,
          })}
          className="flex flex-col gap-4"
        >
          <Field label="Repository" error={errors.repo}>
            <TextInput
              {...input}
              autoFocus
              placeholder="owner/repo"
              value={repo}
              onChange={(event) => setRepo(event.target.value)}
              className="font-mono"
            />
          </Field>
          <Field label="Branch" description="Empty uses the default branch." error={errors.ref}>
            <TextInput
              {...input}
              placeholder="main"
              value={ref}
              onChange={(event) => setRef(event.target.value)}
              className="font-mono"
            />
          </Field>
          <div className="grid grid-cols-2 gap-3">
            <Field label="Machine" error={machineError}>
              <Select
                variant="field"
                options={offered.map(({ name, displayName }) => ({
                  value: name,
                  label: displayName,
                }))}
                value={chosenMachine || null}
                onValueChange={setMachine}
                placeholder={machines.isFetching ? "Loading machines…" : "Enter a repository first"}
                disabled={offered.length === 0}
              />
            </Field>
            <Field label="Idle timeout">
              <Select
                variant="field"
                options={timeouts}
                value={timeout}
                onValueChange={setTimeout}
              />
            </Field>
          </div>
          {pending && <Progress startedAt={startedAt} />}
          {errors.form && (
            <p role="alert" className="text-sm text-danger-text">
              {errors.form}
            </p>
          )}
          <DialogFooter className="mt-2">
            <DialogClose render={<Button>{pending ? "Close" : "Cancel"}</Button>} />
            <Button type="submit" variant="primary" loading={pending}>
              Create codespace
            </Button>
          </DialogFooter>
        </form>
      </Dialog>
    </DialogRoot>
  );
}

/**
 * Repository and branch are part of the key, so each pair has its own result and an answer for an
 * earlier pair cannot show up under a later one. The key starts with the codespaces key, so
 * invalidating the list also marks these results stale. An empty repository turns the query off.
 */
function useMachines({ repo, ref }: { repo: string; ref: string }) {
  return useQuery({
    queryKey: [...queryKeys.codespaces, "machines", repo, ref],
    queryFn: () => rpcClient.call("codespaces.machines", { repo, ...(ref && { ref }) }),
    enabled: repo !== "",
    staleTime: 0,
    retry: false,
  });
}

function Progress({ startedAt }: { startedAt: number }) {
  // The ticker's last time can lie slightly before `startedAt`; the lower bound keeps the count at
  // 0 instead of showing a negative time.
  const seconds = Math.max(0, Math.floor((useNowTicker(true) - startedAt) / 1000));
  // The seconds are padded to two digits: 65 seconds give "1:05".
  const elapsed = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
  return (
    <p role="status" className="flex items-center gap-2 text-sm text-secondary">
      <Spinner />
      {`Creating the codespace, usually one to three minutes (${elapsed}). You can close this; it keeps going.`}
    </p>
  );
}

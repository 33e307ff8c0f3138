/*
 * Turns a pasted share code into a provider. The text is trimmed, sent with shares.redeem, and the
 * provider that comes back goes to a toast and to onAdded. There are two ways in: the button needs
 * the right prefix, while Enter in the field tries whatever is there, so that a wrong text gets an
 * error instead of silence.
 */
import { useState } from "react";
import { toast } from "sonner";
import { rpcClient } from "../../../../client/rpc-client.ts";
import { useActionError } from "../../../../client/use-action-error.ts";
import { Button } from "../../../../kit/button.tsx";
import { DialogFooter } from "../../../../kit/dialog.tsx";
import { Field } from "../../../../kit/field.tsx";
import { TextInput } from "../../../../kit/text-input.tsx";
import type { PlanSetupProps } from "../../../plans/chatgpt-plan-setup.tsx";

const SHARE_CODE_START = "velmora-share:";

/** Takes up what somebody shared from their Velmora. */
export function RedeemShareCode({ onBack, onAdded }: PlanSetupProps) {
  const [text, setText] = useState("");
  const [isBusy, setIsBusy] = useState(false);
  const { error, run } = useActionError();
  const code = text.trim();

  const redeem = async () => {
    // Both the form's submit and the Enter key end up here, so the checks for an empty text and a
    // running request belong here and not only on the button.
    if (!code || isBusy) return;
    setIsBusy(true);
    await run(async () => {
      // Too short to be sent at all.
      if (code.length < 10)
        throw new Error(`That is not a share code. It starts with "${SHARE_CODE_START}".`);
      // A text like "abc" has 3 characters and fails above without a request; a longer one goes
      // out even without the prefix, and the error of the call is what gets shown.
      const provider = await rpcClient.call("shares.redeem", { code });
      toast.success(`Added ${provider.name}`);
      onAdded(provider);
    });
    setIsBusy(false);
  };

  return (
    <form
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        void redeem();
      }}
    >
      <div className="flex flex-col gap-4">
        <p>
          Paste the code someone made with Share… in their Velmora. Its models then run on their
          Velmora, with their key, within the limits they set.
        </p>
        <Field label="Share code">
          <TextInput
            autoFocus
            autoComplete="off"
            spellCheck={false}
            placeholder="velmora-share:v1.…"
            value={text}
            onChange={(event) => setText(event.target.value)}
            // Also of a text for which the button is off: the answer tells what is wrong with it.
            onKeyDown={(event) => {
              if (event.key !== "Enter") return;
              // Keeps the browser from also submitting the form for the same key press, which
              // would call redeem a second time when the button is on.
              event.preventDefault();
              void redeem();
            }}
            className="font-mono text-sm"
          />
        </Field>
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <DialogFooter>
        <Button variant="ghost" onClick={onBack} className="mr-auto">
          Back
        </Button>
        <Button
          type="submit"
          variant="primary"
          loading={isBusy}
          disabled={!code.startsWith(SHARE_CODE_START)}
        >
          Redeem
        </Button>
      </DialogFooter>
    </form>
  );
}

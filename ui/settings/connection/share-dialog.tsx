/*
 * One form dialog for three tasks: turning sharing on, changing its port and changing its
 * password. The step picks the texts and the fields, while all three validate with `shareSchema`
 * and end in one `changeNetworkShare` call. The fields take their starting values on mount, so the
 * caller has to remount the dialog, by a new key, for each new question.
 */
import { type NetworkShare, Password } from "@velmora/protocol/accounts";
import { useState } from "react";
import { toast } from "sonner";
import { z } from "zod";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Field } from "../../kit/field.tsx";
import { FormDialog } from "../../kit/form-dialog.tsx";
import { Notice } from "../../kit/notice.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { changeNetworkShare } from "./network-share.ts";

export type ShareStep = "on" | "port" | "password";

/**
 * Keyed by `ShareStep` and spread into `FormDialog`, so the field names here must match its props.
 */
const texts = {
  on: {
    title: "Share Velmora on your network",
    description:
      "Phones, tablets and other computers on this network open Velmora here and sign in as you.",
    submitLabel: "Share",
  },
  port: {
    title: "Change the port",
    description:
      "Other devices reach Velmora here at this port. Velmora apps look for 7340 on the network.",
    submitLabel: "Change port",
  },
  password: {
    title: "Change the password",
    description:
      "Every device on the network is signed out and signs in again with the new password.",
    submitLabel: "Change password",
  },
};

const portRange = "Choose a port from 1024 to 65535.";
/**
 * Turns the typed text into a port number. " 8080 " is trimmed and becomes 8080. Empty text is
 * refused by name, because `Number("")` is 0 and would pass as finite. "80.5" is a number but not
 * a whole one, and 1023 fails the lower bound while 1024 passes. Each `abort` stops the later
 * checks, so one mistake gives one message.
 */
const port = z
  .string()
  .trim()
  .refine((text) => text !== "" && Number.isFinite(Number(text)), {
    error: "Enter a number.",
    abort: true,
  })
  .transform(Number)
  .pipe(
    z
      .number()
      .refine(Number.isInteger, { error: "Enter a whole number.", abort: true })
      .min(1024, portRange)
      .max(65535, portRange),
  );
/**
 * The password may be missing, as not every step asks for it. A field that is shown but left empty
 * still sends "", which is checked like any other password.
 */
export const shareSchema = z.object({ port, password: Password.optional() });

interface ShareDialogProps {
  step: ShareStep;
  share: NetworkShare;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function ShareDialog({ step, share, open, onOpenChange }: ShareDialogProps) {
  const [password, setPassword] = useState("");
  // Set once from `share`; the status may be polled while the dialog is open, and that must not
  // overwrite what is being typed.
  const [portText, setPortText] = useState(String(share.port));
  // What is asked mustn't change under the person's hands when the answer arrives.
  const [asksPassword] = useState(step === "password" || (step === "on" && !share.passwordSet));
  // Hides only the field: the password step still submits `portText`, so the port it had on mount
  // goes along with the new password.
  const asksPort = step !== "password";

  // Turning on forces `enabled` to true, while the other steps pass on the present state. The
  // password key is left out entirely when none was asked for.
  const { errors, pending, onSubmit } = useValidatedForm(shareSchema, {}, async (valid) => {
    await changeNetworkShare({
      enabled: step === "on" || share.enabled,
      port: valid.port,
      ...(valid.password !== undefined && { password: valid.password }),
    });
    // Comes after the await, so a failed change leaves the dialog open with the input intact.
    onOpenChange(false);
    if (step === "password")
      toast.success("Password changed. Devices on the network sign in again with the new one.");
  });

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      {...texts[step]}
      pending={pending}
      onSubmit={onSubmit({ port: portText, ...(asksPassword && { password }) })}
      error={errors.form}
    >
      {step === "on" && (
        <Notice tone="warning">
          <p>
            They can do what you can here: use your chats, models and keys, and run commands in your
            folders.
          </p>
          <p className="mt-1.5">
            Share only on a network you trust, such as your home’s: the connection isn’t encrypted.
            For use away from home, a Velmora server with HTTPS is the way.
          </p>
        </Notice>
      )}
      {asksPassword && (
        <>
          <Field label="Username">
            <TextInput readOnly autoComplete="username" value={share.username} />
          </Field>
          <Field
            label={step === "password" ? "New password" : "Password"}
            description="At least 8 characters."
            error={errors.password}
          >
            <TextInput
              type="password"
              autoFocus
              autoComplete="new-password"
              value={password}
              onChange={(event) => setPassword(event.target.value)}
            />
          </Field>
        </>
      )}
      {asksPort && (
        <Field label="Port" error={errors.port}>
          <TextInput
            inputMode="numeric"
            value={portText}
            onChange={(event) => setPortText(event.target.value)}
            className="w-28 tabular-nums"
          />
        </Field>
      )}
      {step === "on" && (
        <p className="text-sm text-muted">
          If this computer asks whether Velmora may accept incoming connections, allow it.
        </p>
      )}
    </FormDialog>
  );
}

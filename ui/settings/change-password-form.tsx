/*
 * Lets people change their password, or set a first one, in a form that its caller completes with
 * buttons. The values are checked against one of two schemas, sent to the server, and then onDone
 * is called.
 */
import { type ReactNode, useState } from "react";
import { changePasswordSchema, setPasswordSchema } from "../client/password-schemas.ts";
import { rpcClient } from "../client/rpc-client.ts";
import { useValidatedForm } from "../client/use-validated-form.ts";
import { Field } from "../kit/field.tsx";
import { TextInput } from "../kit/text-input.tsx";

export interface ChangePasswordFormProps {
  currentLabel?: string;
  /** The account has no password yet. */
  first?: boolean;
  /**
   * Called after the server accepted the password, not after a refusal.
   */
  onDone: () => void;
  /** The form's buttons. */
  actions: (pending: boolean) => ReactNode;
}

export function ChangePasswordForm({
  currentLabel = "Current password",
  first = false,
  onDone,
  actions,
}: ChangePasswordFormProps) {
  const [values, setValues] = useState({ current: "", next: "", confirm: "" });
  // A first password has no current one to check, so both the schema and the field for it are left
  // out. The map ties "invalid_credentials" to the current password.
  const { errors, pending, onSubmit } = useValidatedForm(
    first ? setPasswordSchema : changePasswordSchema,
    { invalid_credentials: "current" },
    async ({ current = "", next }) => {
      await rpcClient.call("account.changePassword", { current, next });
      onDone();
    },
  );
  // Called as a function, not used as a component: a component defined here would be a new one at
  // each render, and React would replace the input at every key press and lose the focus.
  const input = (name: keyof typeof values, autoComplete: string, autoFocus = false) => (
    <TextInput
      type="password"
      autoComplete={autoComplete}
      autoFocus={autoFocus}
      value={values[name]}
      onChange={(event) => setValues({ ...values, [name]: event.target.value })}
    />
  );

  // The buttons from actions are drawn inside the form, so a submit button among them sends it.
  return (
    <form noValidate onSubmit={onSubmit(values)} className="flex flex-col gap-4">
      {!first && (
        <Field label={currentLabel} error={errors.current}>
          {input("current", "current-password", true)}
        </Field>
      )}
      <Field
        label="New password"
        description={!errors.next && "At least 8 characters."}
        error={errors.next}
      >
        {input("next", "new-password", first)}
      </Field>
      <Field label="Confirm new password" error={errors.confirm}>
        {input("confirm", "new-password")}
      </Field>
      {errors.form && (
        <p role="alert" className="text-sm text-danger-text">
          {errors.form}
        </p>
      )}
      {actions(pending)}
    </form>
  );
}

/*
 * The form for creating an account, used both for a server's first account and for later ones. It
 * keeps the raw text of the fields, and `useValidatedForm` gets the schema, the table of error
 * codes and the function that submits. `withSetupToken` switches all of these together with the
 * extra field. Errors come back by field name and take the place of that field's help text.
 */
import { type ComponentProps, useState } from "react";
import type { z } from "zod";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { accountSchema, firstAccountSchema } from "./account-schema.ts";
import { AuthForm } from "./auth-form.tsx";
import { ErrorText } from "./error-text.tsx";

/**
 * The values after parsing, not as typed: the name is already trimmed, so " Ada " becomes "Ada".
 */
export type AccountValues = z.output<typeof accountSchema>;

export interface AccountFormProps {
  submitLabel: string;
  /**
   * Also moves the initial focus, from the full name to the token, which is then the first field.
   */
  withSetupToken?: boolean;
  onSubmit: (values: AccountValues) => Promise<void>;
}

/**
 * From an error code to the field that should show it: a name that already exists is a matter of
 * the username.
 */
const taken = { exists: "username" };
/**
 * Both codes point at the token, the only thing in this form that can be refused as a credential.
 */
const takenOrWrongToken = {
  ...taken,
  invalid_setup_token: "setupToken",
  invalid_credentials: "setupToken",
};

/** Who a new person is and how they will sign in. */
export function AccountForm({ submitLabel, withSetupToken = false, onSubmit }: AccountFormProps) {
  // The token has a place here even when its field isn't shown. The submit function then takes it
  // out, so `onSubmit` never sees a token nobody was asked for.
  const [values, setValues] = useState({ setupToken: "", name: "", username: "", password: "" });
  const form = useValidatedForm(
    withSetupToken ? firstAccountSchema : accountSchema,
    withSetupToken ? takenOrWrongToken : taken,
    ({ setupToken, ...account }) => onSubmit(withSetupToken ? { ...account, setupToken } : account),
  );
  // What is wrong with a value says the same as its help, and more.
  const help = (name: keyof typeof values, text: string) => !form.errors[name] && text;
  // Builds the input for one field, with a change handler that replaces only that key. `more` is
  // spread last, so anything in it wins over the value and handler set here.
  const input = (name: keyof typeof values, more: ComponentProps<typeof TextInput>) => (
    <TextInput
      value={values[name]}
      onChange={(event) => setValues({ ...values, [name]: event.target.value })}
      {...more}
    />
  );

  // The submit handler is made from the values of this render, because the state lives in this
  // component and not in the form hook.
  return (
    <AuthForm onSubmit={form.onSubmit(values)}>
      {withSetupToken && (
        <Field
          label="Setup token"
          description={help(
            "setupToken",
            "Printed in the server log when it starts without any accounts.",
          )}
          error={form.errors.setupToken}
        >
          {input("setupToken", { autoFocus: true, autoComplete: "off", spellCheck: false })}
        </Field>
      )}
      <Field label="Full name" error={form.errors.name}>
        {input("name", { autoFocus: !withSetupToken, autoComplete: "name" })}
      </Field>
      <Field
        label="Username"
        description={help("username", "Letters, digits, dots, dashes or underscores.")}
        error={form.errors.username}
      >
        {input("username", {
          autoComplete: "username",
          autoCapitalize: "none",
          spellCheck: false,
        })}
      </Field>
      <Field
        label="Password"
        description={help("password", "At least 8 characters.")}
        error={form.errors.password}
      >
        {input("password", { type: "password", autoComplete: "new-password" })}
      </Field>
      <ErrorText message={form.errors.form} />
      <Button type="submit" variant="primary" size="lg" loading={form.pending}>
        {submitLabel}
      </Button>
    </AuthForm>
  );
}

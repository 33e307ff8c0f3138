/*
 * Signs in with username and password. The schema checks both fields first, then passwordSignIn
 * asks the server, and the outcome goes one of three ways: the user to onSignedIn, an account
 * awaiting approval to onPending, and other failures back to the form hook. Field errors stand at
 * their fields, errors.form above the button.
 */
import { Username, type UserSummary } from "@velmora/protocol/accounts";
import { useState } from "react";
import { z } from "zod";
import { passwordSignIn } from "../../client/auth-flows.ts";
import { errorCode } from "../../client/describe-error.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { AuthForm } from "./auth-form.tsx";
import { ErrorText } from "./error-text.tsx";

const schema = z.object({
  username: Username,
  password: z.string().min(1, "Enter your password."),
});

export interface PasswordSignInProps {
  onSignedIn: (user: UserSummary) => void;
  onPending: () => void;
}

export function PasswordSignIn({ onSignedIn, onPending }: PasswordSignInProps) {
  const [username, setUsername] = useState("");
  const [password, setPassword] = useState("");
  const { errors, pending, onSubmit } = useValidatedForm(schema, {}, async (values) => {
    try {
      // A rejection skips onSignedIn and lands in the catch below.
      onSignedIn(await passwordSignIn(values));
    } catch (error) {
      // Rethrown so that the hook learns of the failure; swallowing it would end the submit as if
      // it had worked.
      if (errorCode(error) !== "pending") throw error;
      onPending();
    }
  });
  return (
    <AuthForm onSubmit={onSubmit({ username, password })}>
      <Field label="Username" error={errors.username}>
        <TextInput
          value={username}
          onChange={(event) => setUsername(event.target.value)}
          autoFocus
          autoComplete="username"
          autoCapitalize="none"
          spellCheck={false}
        />
      </Field>
      <Field label="Password" error={errors.password}>
        <TextInput
          type="password"
          value={password}
          onChange={(event) => setPassword(event.target.value)}
          autoComplete="current-password"
        />
      </Field>
      <ErrorText message={errors.form} />
      <Button type="submit" variant="primary" size="lg" loading={pending}>
        Sign in
      </Button>
    </AuthForm>
  );
}

/*
 * Asks for a name and creates the one account of a local backend with it. The typed name lives in
 * this component's state, goes through the schema on submit, and then to setUpLocal, whose user is
 * handed to onSignedIn. There is no password to ask for, so the name is the only field.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import { type ReactNode, useState } from "react";
import { z } from "zod";
import { setUpLocal } from "../../client/auth-flows.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { personNameSchema } from "./account-schema.ts";
import { AuthCard } from "./auth-card.tsx";
import { AuthForm } from "./auth-form.tsx";

/**
 * The key has to stay "name": the submitted object and errors.name both go by it.
 */
const schema = z.object({ name: personNameSchema });

export interface LocalSetupScreenProps {
  onSignedIn: (user: UserSummary) => void;
  footer: ReactNode;
}

/** Gives this computer's own backend its one person. */
export function LocalSetupScreen({ onSignedIn, footer }: LocalSetupScreenProps) {
  const [name, setName] = useState("");
  // Uses values.name, the schema's output, and not the state of the same name. If setUpLocal
  // rejects, onSignedIn isn't called.
  const { errors, pending, onSubmit } = useValidatedForm(schema, {}, async (values) =>
    onSignedIn(await setUpLocal(values.name)),
  );
  return (
    <AuthCard title="Set up Velmora" subtitle="What should Velmora call you?" footer={footer}>
      <AuthForm onSubmit={onSubmit({ name })}>
        <Field
          label="Your name"
          description="Only you use Velmora on this computer, so there’s no password. You can add a screen lock in Settings later."
          error={errors.name ?? errors.form}
        >
          <TextInput
            value={name}
            onChange={(event) => setName(event.target.value)}
            autoFocus
            autoComplete="name"
            maxLength={80}
          />
        </Field>
        <Button type="submit" variant="primary" size="lg" loading={pending}>
          Continue
        </Button>
      </AuthForm>
    </AuthCard>
  );
}

import { type FormEvent, useState } from "react";
import type { z } from "zod";
import { describeError, errorCode } from "./describe-error.ts";

/** One message for each field; what belongs to none stands under `form`. */
export type FormErrors = Readonly<Partial<Record<string, string>>>;

/** Checks a form's values, sends them, and puts what went wrong beside the field that it is about. */
export function useValidatedForm<Schema extends z.ZodType>(
  schema: Schema,
  /** The backend's error codes, and the field that each is about. */
  fieldOfCode: Readonly<Record<string, string>>,
  action: (values: z.output<Schema>) => unknown,
) {
  const [errors, setErrors] = useState<FormErrors>({});
  const [pending, setPending] = useState(false);

  const run = async (values: unknown) => {
    const checked = schema.safeParse(values);
    if (!checked.success) {
      setErrors(firstMessages(checked.error.issues));
      return;
    }
    setErrors({});
    setPending(true);
    try {
      await action(checked.data);
    } catch (error) {
      const field = fieldOfCode[errorCode(error) ?? ""] ?? "form";
      setErrors({ [field]: describeError(error).message });
    } finally {
      setPending(false);
    }
  };

  const submit = (values: z.input<Schema>) => void run(values);
  const onSubmit = (values: z.input<Schema>) => (event: FormEvent) => {
    event.preventDefault();
    submit(values);
  };
  return { errors, pending, submit, onSubmit };
}

export function firstMessages(issues: readonly z.core.$ZodIssue[]): FormErrors {
  const messages: Record<string, string> = {};
  for (const { path, message } of issues) messages[String(path[0] ?? "form")] ??= message;
  return messages;
}

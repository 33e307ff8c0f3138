/*
 * Form that adds an OpenID Connect provider, or edits one when `provider` is given. On submit, the
 * name, issuer and client ID pass through the schema, while the secret and the choice for new
 * accounts go into the call straight from state. Once the save has succeeded, the provider list is
 * invalidated, a toast shows and the dialog closes; if it throws, none of these steps run.
 */
import {
  type OidcNewAccounts,
  type OidcProviderSummary,
  oidcProviderId,
} from "@velmora/protocol/ws-auth";
import { useState } from "react";
import { toast } from "sonner";
import { z } from "zod";
import { queryClient } from "../../../client/query-client.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useValidatedForm } from "../../../client/use-validated-form.ts";
import { CopyButton } from "../../../kit/copy-button.tsx";
import { Field } from "../../../kit/field.tsx";
import { FormDialog } from "../../../kit/form-dialog.tsx";
import { Select } from "../../../kit/select.tsx";
import { TextInput } from "../../../kit/text-input.tsx";
import { SecretKeyInput } from "../../secret-key-input.tsx";
import { OIDC_PROVIDERS_KEY } from "./oidc-providers-key.ts";

const OIDC_PROVIDER_SCHEMA = z.object({
  name: z
    .string()
    .trim()
    .min(1, "Name it: the sign-in page says “Continue with” this name.")
    .max(60),
  issuer: z
    .string()
    .trim()
    .max(2048)
    .refine(
      (text) => /^https?:/i.test(text) && URL.canParse(text),
      "Enter the issuer’s address, starting with https://.",
    ),
  clientId: z.string().trim().min(1, "Enter the client ID from your provider.").max(512),
});

/**
 * The values are sent as `newAccounts`. The identity providers table has its own shorter labels
 * for the same three.
 */
const NEW_PEOPLE_OPTIONS = [
  { value: "pending", label: "Create an account an admin approves" },
  { value: "user", label: "Create an account right away" },
  { value: "none", label: "Turn them away" },
] as const;

interface IdentityProviderDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** Where providers send people back to, up to the provider's id. */
  redirectBase: string;
  /** Absent for a new one. */
  provider?: OidcProviderSummary;
}

export function IdentityProviderDialog({
  open,
  onOpenChange,
  redirectBase,
  provider,
}: IdentityProviderDialogProps) {
  // These are initial values only: a `provider` that changes later doesn't reach the fields until
  // the dialog is mounted anew, which callers bring about through its key.
  const [name, setName] = useState(provider?.name ?? "");
  const [issuer, setIssuer] = useState(provider?.issuer ?? "");
  const [clientId, setClientId] = useState(provider?.clientId ?? "");
  // Starts empty even when editing; a stored secret is only handed to the input as `stored`. Empty
  // therefore means that nothing new was typed.
  const [clientSecret, setClientSecret] = useState("");
  const [newAccounts, setNewAccounts] = useState<OidcNewAccounts>(
    provider?.newAccounts ?? "pending",
  );
  // A saved provider's URI is built from its id, so renaming it leaves the address registered at
  // the provider valid: id "office" gives the base followed by "/office/callback". For a new one
  // the id follows the name as it is typed.
  const redirectUri = `${redirectBase}/${provider?.id ?? oidcProviderId(name)}/callback`;

  // The second argument pairs an "exists" failure with the name field, since a new provider's id
  // comes from its name.
  const { errors, pending, onSubmit } = useValidatedForm(
    OIDC_PROVIDER_SCHEMA,
    { exists: "name" },
    async (values) => {
      // Spreading undefined or an empty string adds no keys, so `id` is sent only when editing and
      // `clientSecret` only when one was typed.
      await rpcClient.call("oidc.save", {
        ...values,
        newAccounts,
        ...(provider && { id: provider.id }),
        // Without one, the stored secret stays.
        ...(clientSecret && { clientSecret }),
      });
      // Not awaited, so the dialog closes without waiting for the list; the table catches up when
      // the answer arrives.
      void queryClient.invalidateQueries({ queryKey: OIDC_PROVIDERS_KEY });
      toast.success(
        provider
          ? `${values.name} saved.`
          : `${values.name} added. Connect your own account in Settings › Account.`,
      );
      onOpenChange(false);
    },
  );

  return (
    <FormDialog
      open={open}
      onOpenChange={onOpenChange}
      title={provider ? `Edit ${provider.name}` : "Add an identity provider"}
      description="Create an OpenID Connect application at your provider, with this redirect URI, then fill in what it gives you."
      width={520}
      submitLabel={provider ? "Save" : "Add provider"}
      pending={pending}
      onSubmit={onSubmit({ name, issuer, clientId })}
      error={errors.form}
    >
      <Field
        label="Name"
        description="The sign-in page says “Continue with” this name."
        error={errors.name}
      >
        <TextInput
          autoFocus
          autoComplete="off"
          maxLength={60}
          placeholder="Authentik"
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </Field>
      <Field
        label="Redirect URI"
        description={`${provider ? "" : "Follows the name until you add the provider, then it stays. "}Anyone reaching this server at another address, such as the desktop app on your network, needs that address’s URI listed at your provider too.`}
      >
        <div className="flex items-center gap-1">
          <TextInput readOnly value={redirectUri} className="flex-1 font-mono text-sm" />
          <CopyButton text={redirectUri} label="Copy redirect URI" />
        </div>
      </Field>
      <Field
        label="Issuer"
        description="Authentik calls it OpenID Configuration Issuer."
        error={errors.issuer}
      >
        <TextInput
          inputMode="url"
          autoCapitalize="none"
          spellCheck={false}
          placeholder="https://auth.example.com/application/o/velmora/"
          value={issuer}
          onChange={(event) => setIssuer(event.target.value)}
        />
      </Field>
      <Field label="Client ID" error={errors.clientId}>
        <TextInput
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          value={clientId}
          onChange={(event) => setClientId(event.target.value)}
        />
      </Field>
      <Field label="Client secret" description="Leave it empty for a public client.">
        <SecretKeyInput
          value={clientSecret}
          onValueChange={setClientSecret}
          placeholder="Paste it here"
          {...(provider?.secret && { stored: provider.secret })}
        />
      </Field>
      <Field
        label="Someone without an account here"
        description="Your provider decides who gets this far; only an account you connected yourself is matched to an existing one."
      >
        <Select<OidcNewAccounts>
          variant="field"
          options={NEW_PEOPLE_OPTIONS}
          value={newAccounts}
          onValueChange={setNewAccounts}
        />
      </Field>
    </FormDialog>
  );
}

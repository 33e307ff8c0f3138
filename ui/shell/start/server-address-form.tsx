/*
 * Lets the person name the server for the desktop app, by typing its address or picking one found
 * on the network. Both ways run through the same schema and the same submit, so a found address is
 * checked like a typed one. The result goes to the desktop bridge as the new connection; this form
 * itself opens nothing.
 */
import { ArrowLeft } from "lucide-react";
import { useState } from "react";
import { z } from "zod";
import { desktopBridge } from "../../client/platform.ts";
import { EXAMPLE_SERVER_HOST, SERVER_ADDRESS_SCHEMA } from "../../client/server-address-schema.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { NetworkDiscoveryList } from "../../settings/network-discovery-list.tsx";
import { AuthForm } from "./auth-form.tsx";

const schema = z.object({ url: SERVER_ADDRESS_SCHEMA });

export interface ServerAddressFormProps {
  /**
   * Only the starting value: a later change of it doesn't overwrite what is in the field.
   */
  initialUrl?: string | undefined;
  onBack: () => void;
}

export function ServerAddressForm({ initialUrl = "", onBack }: ServerAddressFormProps) {
  const [url, setUrl] = useState(initialUrl);
  // Strips all slashes at the end, so an address ending in "/app//" is passed on ending in "/app".
  // The inner url is the schema's output and hides the state of the same name.
  const { errors, pending, submit, onSubmit } = useValidatedForm(schema, {}, ({ url }) =>
    desktopBridge?.connection.set({ mode: "server", serverUrl: url.replace(/\/+$/, "") }),
  );
  const connectTo = (found: string) => {
    setUrl(found);
    // Passes the found address directly, because setUrl takes effect only with the next render and
    // url still holds the old text here.
    submit({ url: found });
  };

  return (
    <AuthForm onSubmit={onSubmit({ url })}>
      <Field label="Server URL" error={errors.url ?? errors.form}>
        <TextInput
          type="url"
          value={url}
          onChange={(event) => setUrl(event.target.value)}
          placeholder={`${EXAMPLE_SERVER_HOST} or 192.168.1.20:7340`}
          autoFocus
          autoCapitalize="none"
          spellCheck={false}
        />
      </Field>
      <NetworkDiscoveryList disabled={pending} onPick={connectTo} />
      <div className="flex justify-between gap-2">
        <Button
          variant="ghost"
          size="lg"
          leadingIcon={ArrowLeft}
          disabled={pending}
          onClick={onBack}
        >
          Back
        </Button>
        <Button type="submit" variant="primary" size="lg" loading={pending}>
          Connect
        </Button>
      </div>
    </AuthForm>
  );
}

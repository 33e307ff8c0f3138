/*
 * Asks for a server address and switches the app's connection to it. An address gets in by typing
 * or by picking a server found on the network, and both ways pass through the same schema and the
 * same submit handler. While a switch is pending, the discovery list and Cancel are disabled.
 */
import { useState } from "react";
import { z } from "zod";
import { switchConnection } from "../../client/auth-flows.ts";
import { EXAMPLE_SERVER_HOST, SERVER_ADDRESS_SCHEMA } from "../../client/server-address-schema.ts";
import { useValidatedForm } from "../../client/use-validated-form.ts";
import { Button } from "../../kit/button.tsx";
import { Field } from "../../kit/field.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { NetworkDiscoveryList } from "../network-discovery-list.tsx";

const schema = z.object({ url: SERVER_ADDRESS_SCHEMA });

interface ServerAddressFormProps {
  /**
   * Changes only the wording; the switch itself is the same in both cases.
   */
  isOnServer: boolean;
  onCancel: () => void;
}

export function ServerAddressForm({ isOnServer, onCancel }: ServerAddressFormProps) {
  const [url, setUrl] = useState("");
  // Slashes at the end are cut after validation, so an address ending in "//" is passed on without
  // them, and one typed with or without a slash gives the same `serverUrl`.
  const { errors, pending, submit, onSubmit } = useValidatedForm(schema, {}, (valid) =>
    switchConnection({ mode: "server", serverUrl: valid.url.replace(/\/+$/, "") }),
  );
  // The found address is handed to `submit` directly, because `url` still holds the old text until
  // the next render. `setUrl` makes the field show what is being tried, so that an error there has
  // its address beside it.
  const connectTo = (found: string) => {
    setUrl(found);
    submit({ url: found });
  };
  return (
    <form noValidate onSubmit={onSubmit({ url })} className="flex flex-col gap-4">
      <p>
        {isOnServer
          ? "This app logs out of the server it uses now and asks you to sign in to the other one."
          : "This app connects to the server and asks you to sign in there. Your chats on this computer stay here; switch back any time."}
      </p>
      <Field label="Server address" error={errors.url ?? errors.form}>
        <TextInput
          type="url"
          autoFocus
          autoCapitalize="none"
          spellCheck={false}
          placeholder={`${EXAMPLE_SERVER_HOST} or 192.168.1.20:7340`}
          value={url}
          onChange={(event) => setUrl(event.target.value)}
        />
      </Field>
      <NetworkDiscoveryList disabled={pending} onPick={connectTo} />
      <div className="flex justify-end gap-2">
        <Button disabled={pending} onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" loading={pending}>
          {isOnServer ? "Switch server" : "Connect"}
        </Button>
      </div>
    </form>
  );
}

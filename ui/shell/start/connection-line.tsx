import { changeConnection, useGate } from "./gate.ts";
import { LinkButton } from "./link-button.tsx";

/** Where the desktop app's backend runs, and the way to another; a browser has none. */
export function ConnectionLine() {
  const connection = useGate((gate) => gate.connection);
  if (connection?.mode === "local")
    return (
      <p>
        On this computer · <LinkButton onClick={changeConnection}>Use a server instead</LinkButton>
      </p>
    );
  if (connection?.mode === "server")
    return (
      <p>
        {connection.serverUrl} · <LinkButton onClick={changeConnection}>Change server</LinkButton>
      </p>
    );
  return null;
}

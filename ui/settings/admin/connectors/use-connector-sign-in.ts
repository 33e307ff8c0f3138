import { useState } from "react";
import { openSignInPage } from "../../../client/open-sign-in-page.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";

/** Takes the person to the page on which they sign in; the server's events tell how it went. */
export async function signInConnector(name: string): Promise<void> {
  try {
    const { url } = await rpcClient.call("mcp.signIn", { name });
    openSignInPage(url);
  } catch (error) {
    toastError(error);
  }
}

export function useConnectorSignIn(name: string) {
  const [starting, setStarting] = useState(false);
  const start = async () => {
    setStarting(true);
    await signInConnector(name);
    setStarting(false);
  };
  const cancel = () => void rpcClient.call("mcp.cancelSignIn", { name }).catch(toastError);
  return { starting, start, cancel };
}

import type { ShareListener } from "../../network/share-listener.ts";
import type { Services } from "../services.ts";

/** All that the server on the local network reaches of the backend. */
export function shareListener({ backend, accounts }: Services): ShareListener {
  return {
    connect: backend.connect,
    /** A sign-in that a window of this computer made lets nobody in over the network. */
    authenticate: (token) => {
      const signIn = accounts.authenticate(token);
      return signIn?.fromNetwork ? signIn : null;
    },
    login: accounts.login.bind(accounts),
    logout: backend.logout,
    blobSource: backend.blobSource,
  };
}

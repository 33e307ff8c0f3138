/*
 * Offers the two places a backend can be. Running locally is carried out here through the desktop
 * bridge, while connecting to a server only tells the parent, which then asks for the address.
 */
import { Monitor, Server } from "lucide-react";
import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { desktopBridge } from "../../client/platform.ts";
import { ChoiceButton } from "./choice-button.tsx";
import { ErrorText } from "./error-text.tsx";

export function ConnectionOptions({ onServer }: { onServer: () => void }) {
  // Makes the first button busy and disables the second, so that no other choice can be made while
  // the local backend is being set up.
  const [isStarting, setIsStarting] = useState(false);
  const [error, setError] = useState<string>();

  const runHere = async () => {
    setIsStarting(true);
    // Clears the message of an earlier attempt, so a retry doesn't run beneath an old error.
    setError(undefined);
    try {
      // The window reloads then, so the button stays busy.
      await desktopBridge?.connection.set({ mode: "local" });
    } catch (failure) {
      // Only a failure releases the buttons: the message appears below them and either choice can
      // be tried again.
      setError(describeError(failure).message);
      setIsStarting(false);
    }
  };

  return (
    <div className="flex flex-col gap-0.5 p-2">
      <ChoiceButton
        icon={Monitor}
        title="Run on this computer"
        description="Velmora runs its own backend here. Your chats and settings stay on this computer."
        busy={isStarting}
        onClick={() => void runHere()}
      />
      <ChoiceButton
        icon={Server}
        title="Connect to a server"
        description="Use a Velmora server, for example in your home lab, and sign in with your account there."
        disabled={isStarting}
        onClick={onServer}
      />
      {error && (
        <div className="px-3.5 py-2">
          <ErrorText message={error} />
        </div>
      )}
    </div>
  );
}

/*
 * Asks the server for a pairing code, draws it as a QR code with a countdown, and switches to a
 * confirmation once a phone has paired. Two sources drive it: a query that makes the code and an
 * event from the server that reports the phone. The checks run in a fixed order: paired, fetching,
 * failed, then the code itself, shown or run out.
 */
import { useQuery } from "@tanstack/react-query";
import { pairUrl } from "@velmora/protocol/ws-auth";
import { CircleCheck } from "lucide-react";
import { useEffect, useState } from "react";
import { useAccount } from "../../client/account-queries.ts";
import { describeError } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { useNowTicker } from "../../client/use-now-ticker.ts";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { type PairedPhone, phoneDetail, phoneName } from "./paired-phone.ts";
import { QrCodePicture } from "./qr-code-picture.tsx";

/** Shows a code that works once, until a phone has signed in with it. */
export function PhonePairing({ onDone }: { onDone: () => void }) {
  const { account } = useAccount();
  const [paired, setPaired] = useState<PairedPhone | null>(null);
  // What on returns serves as the effect's cleanup, so the subscription ends with the component.
  // The event's payload goes straight into the state.
  useEffect(() => rpcClient.on("account.phonePaired", setPaired), []);

  // Each fetch starts a new pairing, so automatic ones are turned off: a refetch on focus would
  // swap the code while the person is scanning it. With gcTime 0 an old code isn't kept for the
  // next time the dialog opens.
  const code = useQuery({
    queryKey: ["account", "pairing"],
    queryFn: () => rpcClient.call("account.pairStart", {}),
    gcTime: 0,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  });
  // Renders again as time passes, which moves the countdown and hides the code when it runs out.
  const now = useNowTicker(true);

  // Comes first so that a finished pairing stays on screen whatever the query does.
  if (paired)
    return (
      <div role="status" className="flex flex-col items-center gap-1 text-center">
        <Icon icon={CircleCheck} className="mb-2 size-10 text-success" />
        <h3 className="text-md font-semibold">{`${phoneName(paired, account?.name)} is logged in!`}</h3>
        <p className="text-muted">{phoneDetail(paired) || "Signed in with the QR code."}</p>
        <Button variant="primary" className="mt-4" onClick={onDone}>
          Done
        </Button>
      </div>
    );

  // isFetching is also true when a further code is requested, so the old one disappears at once.
  if (code.isFetching) return <p className="py-10 text-center text-muted">Making a code…</p>;

  if (code.isError)
    return (
      <>
        <p role="alert" className="text-danger-text">
          {describeError(code.error).message}
        </p>
        <PairingButtons again="Try again" onAgain={code.refetch} onDone={onDone} />
      </>
    );

  // Without data, expiresAt is 0, which counts as run out, so no QR code is drawn from empty
  // values.
  const { addresses = [], pollToken = "", expiresAt = 0 } = code.data ?? {};
  // Rounded up, so the last part of a second still shows as 1. With 125,400 ms left this is 126,
  // and the line below gives "2:06".
  const seconds = Math.ceil((expiresAt - now) / 1000);
  const left = `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
  return (
    <div className="text-center">
      {seconds > 0 ? (
        <QrCodePicture text={pairUrl(addresses, pollToken)} label="QR code to sign in your phone" />
      ) : (
        <p className="grid h-60 place-items-center text-secondary">The code ran out.</p>
      )}
      <p className="mt-3 tabular-nums">
        {seconds > 0 ? `Works once, for ${left} more.` : "Show a new code to try again."}
      </p>
      <p className="mt-1 text-sm text-muted">
        Anyone who scans it before it runs out signs in as you. Show it only to your own phone.
      </p>
      <PairingButtons again="Show a new code" onAgain={code.refetch} onDone={onDone} />
    </div>
  );
}

interface PairingButtonsProps {
  again: string;
  /**
   * Receives the query's refetch, whose result is ignored here; the outcome arrives through the
   * query's own state.
   */
  onAgain: () => unknown;
  onDone: () => void;
}

function PairingButtons({ again, onAgain, onDone }: PairingButtonsProps) {
  return (
    <div className="mt-5 flex justify-end gap-2">
      <Button onClick={() => void onAgain()}>{again}</Button>
      <Button variant="primary" onClick={onDone}>
        Done
      </Button>
    </div>
  );
}

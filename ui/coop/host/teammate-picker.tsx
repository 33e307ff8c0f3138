/*
 * Lets the user tick people from the server's directory and adds them together with one role. The
 * list is the queried directory without those in `taken`, and `room` limits how many can be
 * ticked. Add sends the ticked ids in a single call. The host panel and the start panel both use
 * this picker, the latter with nobody taken.
 */
import { useQuery } from "@tanstack/react-query";
import { useId, useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import { coopActions } from "../../conversation/coop/coop-actions.ts";
import { Avatar } from "../../kit/avatar.tsx";
import { Button } from "../../kit/button.tsx";
import { Checkbox } from "../../kit/checkbox.tsx";
import { classNames } from "../../kit/class-names.ts";
import { Select } from "../../kit/select.tsx";
import { coopGuestRoles, type GuestRole } from "../coop-roles.ts";

export interface TeammatePickerProps {
  sessionId: string;
  /** The accounts of those who are in already. */
  taken: readonly string[];
  /** How many may still come. */
  room: number;
  /**
   * Called after a successful add and on Cancel alike, without telling which. Both callers use it
   * to close the picker.
   */
  onDone: () => void;
}

/** Brings people of the same server into a session. */
export function TeammatePicker({ sessionId, taken, room, onDone }: TeammatePickerProps) {
  // Prefixes the checkbox ids, so each label stays tied to its own box even with a second picker
  // on the page.
  const id = useId();
  // The key names no session because the request doesn't either. Pickers for different sessions
  // can share the cached directory, which is why `taken` is filtered out afterwards and not in the
  // query.
  const { data, isPending, error } = useQuery({
    queryKey: ["coop", "directory"],
    queryFn: () => rpcClient.call("coop.directory", {}),
  });
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [role, setRole] = useState<GuestRole>("editor");
  const [adding, setAdding] = useState(false);
  // Also empty when there is no data yet. The markup therefore checks for loading and for an error
  // first, so that "Nobody else" is said only of a directory that has loaded.
  const teammates = data?.filter(({ userId }) => !taken.includes(userId)) ?? [];
  // With `room` at 2, the second tick makes this true. With 0 or less it is true before anything
  // is ticked.
  const isFull = chosen.length >= room;

  const add = async () => {
    setAdding(true);
    try {
      // The spread turns the readonly list into a fresh mutable array.
      await coopActions(sessionId).add([...chosen], role);
      // Inside the try, so a failed add leaves the picker open with its ticks and role kept for
      // another attempt.
      onDone();
    } catch (failure) {
      toastError(failure);
    }
    setAdding(false);
  };

  return (
    <div className="flex flex-col gap-2">
      {isPending ? (
        <p className="text-muted">Loading teammates…</p>
      ) : error ? (
        <p role="alert" className="text-danger-text">
          {error.message}
        </p>
      ) : !teammates.length ? (
        <p className="text-muted">Nobody else on this server can join yet.</p>
      ) : (
        <ul aria-label="Teammates" className="-mx-2 max-h-52 overflow-y-auto">
          {teammates.map(({ userId, name, avatar }) => {
            const checked = chosen.includes(userId);
            // Only people who aren't ticked are closed off when the room is used up. Ticked ones
            // stay enabled, so that one can be swapped for another.
            const closed = isFull && !checked;
            return (
              <li key={userId}>
                <label
                  htmlFor={`${id}-${userId}`}
                  className={classNames(
                    "flex h-8 items-center gap-2.5 rounded-sm px-2 hover:bg-fill-ghost-hover",
                    closed && "opacity-40",
                  )}
                >
                  <Checkbox
                    id={`${id}-${userId}`}
                    aria-label={name}
                    checked={checked}
                    disabled={closed}
                    className="data-disabled:opacity-100"
                    onCheckedChange={(on) =>
                      setChosen(on ? [...chosen, userId] : chosen.filter((one) => one !== userId))
                    }
                  />
                  <Avatar name={name} avatar={avatar} />
                  <span className="truncate">{name}</span>
                </label>
              </li>
            );
          })}
        </ul>
      )}
      {isFull && (
        <p className="text-muted text-sm">A co-op session has room for four people in all.</p>
      )}
      <div className="flex items-center gap-2">
        <Select
          aria-label="What they can do"
          options={coopGuestRoles}
          value={role}
          onValueChange={setRole}
          className="mr-auto -ml-2.5"
        />
        <Button variant="ghost" onClick={onDone}>
          Cancel
        </Button>
        <Button variant="primary" disabled={!chosen.length} loading={adding} onClick={add}>
          Add
        </Button>
      </div>
    </div>
  );
}

/*
 * A small form that creates a folder under `parent` on an SSH host through one backend call. It
 * keeps only the typed text and a busy flag; the outcome goes to the parent, which shows errors
 * and moves to the new folder.
 */
import { useState } from "react";
import { describeError } from "../../client/describe-error.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { Button } from "../../kit/button.tsx";
import { TextInput } from "../../kit/text-input.tsx";

export interface NewRemoteFolderProps {
  host: string;
  parent: string;
  onCancel: () => void;
  onCreated: (path: string) => void;
  onError: (message: string) => void;
}

/** Asks for the name of a folder to make on an SSH host. */
export function NewRemoteFolder(props: NewRemoteFolderProps) {
  const { host, parent, onCancel, onCreated, onError } = props;
  const [text, setText] = useState("");
  const [creating, setCreating] = useState(false);
  // Outer spaces are dropped before both the empty check and the call, so " logs " creates "logs"
  // and a blank text creates nothing.
  const name = text.trim();

  const create = async () => {
    setCreating(true);
    try {
      // The path comes from the reply and is not joined here, so the parent continues with what
      // the host reported.
      onCreated((await rpcClient.call("ssh.mkdir", { host, parent, name })).path);
    } catch (failure) {
      onError(describeError(failure).message);
    }
    // Also runs after a failure, which leaves the text in place for another try.
    setCreating(false);
  };
  return (
    <form
      className="mt-3 flex gap-2"
      onSubmit={(event) => {
        event.preventDefault();
        if (name) void create();
      }}
    >
      <TextInput
        autoFocus
        aria-label="New folder name"
        placeholder="Name of the new folder"
        className="min-w-0 flex-1"
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <Button disabled={creating} onClick={onCancel}>
        Cancel
      </Button>
      <Button type="submit" variant="primary" disabled={!name} loading={creating}>
        Create
      </Button>
    </form>
  );
}

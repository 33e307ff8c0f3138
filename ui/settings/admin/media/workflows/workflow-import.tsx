/*
 * Turns pasted text or a chosen or dropped file into a workflow by having the server parse it,
 * then hands the result to the caller without storing it. All three ways in meet in one read
 * function, so they share the loading state and the error message. Files are checked for size and
 * kind before any of their content is read.
 */
import type { ImageWorkflow } from "@velmora/protocol/images";
import { useRef, useState } from "react";
import { fileToBase64 } from "../../../../client/file-to-base64.ts";
import { rpcClient } from "../../../../client/rpc-client.ts";
import { useActionError } from "../../../../client/use-action-error.ts";
import { Button } from "../../../../kit/button.tsx";
import { Field } from "../../../../kit/field.tsx";
import { FileDropZone } from "../../../../kit/file-drop-zone.tsx";
import { TextArea } from "../../../../kit/text-area.tsx";

/**
 * 32 MiB, or 33,554,432 bytes; a file of exactly that size still passes.
 */
const longestFile = 32 * 1024 * 1024;

interface WorkflowImportProps {
  providerId: string;
  onRead: (workflow: ImageWorkflow) => void;
}

/** Takes a workflow as text, as a file, or out of a picture that ComfyUI made. */
export function WorkflowImport({ providerId, onRead }: WorkflowImportProps) {
  const [text, setText] = useState("");
  const [isReading, setIsReading] = useState(false);
  const { error, run } = useActionError();
  const chooser = useRef<HTMLInputElement>(null);

  // The source is a function, not a promise, so that reading the file happens inside run and a
  // failure there is handled like one from the server.
  const read = async (source: () => Promise<{ text: string } | { pngBase64: string }>) => {
    setIsReading(true);
    await run(async () => {
      // The server gets either text or pngBase64, never both, along with the provider the workflow
      // is for.
      const workflow = { ...(await source()), providerId };
      onRead(await rpcClient.call("imageProviders.parseWorkflow", workflow));
    });
    setIsReading(false);
  };
  // Only the first file counts. The list is empty when nothing was chosen, and then nothing
  // happens.
  const take = ([file]: readonly File[]) => {
    if (file) void read(() => sourceOf(file));
  };

  return (
    <FileDropZone label="Drop a PNG or JSON file" onFiles={take}>
      <Field
        label="Import a workflow"
        description="Paste the JSON from Save (API) in ComfyUI, or drop that file or a PNG ComfyUI made."
      >
        <TextArea
          rows={5}
          spellCheck={false}
          placeholder={'{ "3": { "class_type": "KSampler", … } }'}
          value={text}
          onChange={(event) => setText(event.target.value)}
          className="font-mono text-sm"
        />
      </Field>
      {error && (
        <p role="alert" className="mt-2 text-sm text-danger-text">
          {error}
        </p>
      )}
      <input
        ref={chooser}
        type="file"
        hidden
        aria-label="Workflow file"
        accept=".json,.png,application/json,image/png"
        onChange={(event) => {
          // Copied into an array before the reset below, which empties the input's own file list.
          take([...(event.target.files ?? [])]);
          // Else choosing the same file again would do nothing.
          event.target.value = "";
        }}
      />
      <div className="mt-4 flex justify-end gap-2">
        <Button onClick={() => chooser.current?.click()}>Choose a file</Button>
        <Button
          variant="primary"
          disabled={!text.trim()}
          loading={isReading}
          onClick={() => read(async () => ({ text }))}
        >
          Read workflow
        </Button>
      </div>
    </FileDropZone>
  );
}

/**
 * Decides by type or by file name, since browsers can leave the type empty for files they don't
 * recognise. A file named "song.JSON" with no type is read as text.
 */
async function sourceOf(file: File): Promise<{ text: string } | { pngBase64: string }> {
  const { name, type, size } = file;
  if (size > longestFile) throw new Error(`${name} is too big to be a workflow.`);
  const isText = type === "application/json" || /\.json$/i.test(name);
  // Text wins where both could match: a file of type application/json is read as JSON even if its
  // name ends in .png.
  if (!isText && type !== "image/png" && !/\.png$/i.test(name))
    throw new Error("Drop a PNG or JSON file.");
  try {
    return isText ? { text: await file.text() } : { pngBase64: await fileToBase64(file) };
  } catch {
    // Replaces the browser's technical error with one that names the file.
    throw new Error(`Couldn’t read ${name}.`);
  }
}

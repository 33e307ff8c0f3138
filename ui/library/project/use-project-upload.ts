/*
 * Uploads files into a project and keeps a list of those still pending for display. A file is
 * stored first and then attached to the project by its id.
 */
import { useState } from "react";
import { toast } from "sonner";
import { describeError } from "../../client/describe-error.ts";
import { guessMime } from "../../client/file-types.ts";
import { newId } from "../../client/new-id.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { rpcClient } from "../../client/rpc-client.ts";
import { uploadFile } from "../../client/upload-file.ts";

/**
 * In bytes, 33,554,432; a file of exactly this size is still accepted.
 */
const largestFile = 32 * 1024 * 1024;

export interface ProjectUpload {
  readonly key: string;
  readonly name: string;
}

/** Adds files to a project, one after the other: they are listed in the order in which they arrive. */
export function useProjectUpload(projectId: string) {
  const [uploads, setUploads] = useState<readonly ProjectUpload[]>([]);

  // Waiting for the project to be read again keeps the pending entry until the stored file can
  // take its place.
  const add = async (file: File) => {
    if (file.size > largestFile) throw new Error("The file is larger than 32 MB.");
    const { id: fileId } = await uploadFile(file, guessMime(file));
    await rpcClient.call("projects.addFile", { projectId, fileId });
    await queryClient.invalidateQueries({ queryKey: queryKeys.project(projectId) });
  };

  const upload = async (files: readonly File[]) => {
    const chosen = files.map((file) => ({ key: newId(), name: file.name, file }));
    // Updating from the current list matters because a second batch may start while this one is
    // running.
    setUploads((all) => [...all, ...chosen]);
    for (const { key, name, file } of chosen) {
      // Catching per file lets the rest go on: if the second of three is too large, the third is
      // still added.
      try {
        await add(file);
      } catch (error) {
        toast.error(`${name}: ${describeError(error).message}`);
      }
      setUploads((all) => all.filter((one) => one.key !== key));
    }
  };
  return { uploads, upload };
}

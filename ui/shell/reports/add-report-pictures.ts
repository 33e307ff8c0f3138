/*
 * Picks the images out of pasted, dropped or chosen files, compresses as many as there is room for
 * and puts the successes in the report store. The caller gets one sentence to show, a failure
 * coming before the notice about the limit.
 */
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import { compressReportPicture, PictureRefusal } from "./report-picture.ts";
import { useReportStore } from "./report-store.ts";

/** Takes the pictures among the files; answers what couldn't be taken, or null. */
export async function addReportPictures(
  files: Iterable<File>,
  compress = compressReportPicture,
): Promise<string | null> {
  const pictures = [...files].filter(({ type }) => type.startsWith("image/"));
  const { shots, addShots } = useReportStore.getState();
  // With a limit of 4 and 3 shots attached, room is 1: of two new pictures the second isn't
  // compressed at all.
  const room = REPORT_LIMITS.screenshots - shots.length;
  // Settled one by one, so a picture that fails doesn't cost the others their place.
  const results = await Promise.allSettled(
    pictures.slice(0, room).map((file) => compress(file, "added")),
  );
  addShots(results.flatMap((result) => (result.status === "fulfilled" ? [result.value] : [])));
  const failure = results.find((result) => result.status === "rejected");
  if (failure) {
    const { reason } = failure;
    return reason instanceof PictureRefusal ? reason.message : "That picture could not be added.";
  }
  return pictures.length > room ? `At most ${REPORT_LIMITS.screenshots} pictures.` : null;
}

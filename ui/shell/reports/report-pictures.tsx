/*
 * Shows the attached pictures as thumbnails, with a way to add, enlarge and take out each one. The
 * pictures come straight from the report store and are removed there, while new files go up
 * through `onAdd`, where they are compressed and stored. Thumbnails and viewer are both mapped
 * from the same list, so one index serves both.
 */
import { REPORT_LIMITS } from "@velmora/protocol/report-limits";
import { Images, X } from "lucide-react";
import { useRef, useState } from "react";
import { Badge } from "../../kit/badge.tsx";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { ImageViewer } from "../../kit/image-viewer.tsx";
import { useReportStore } from "./report-store.ts";
import { formatMegabytes } from "./report-texts.ts";

interface Props {
  /**
   * A sentence about the latest attempt to add pictures, shown as an alert under the thumbnails.
   */
  readonly problem: string | null;
  /**
   * Gets the files as chosen, with no check of type or number; `accept` on the input is just a
   * hint to the file dialog.
   */
  readonly onAdd: (files: Iterable<File>) => void;
}

/** The pictures that go with a report. */
export function ReportPictures({ problem, onAdd }: Props) {
  // Each shot's `url` is an object URL that the store revokes on removal, so it must not be kept
  // here beyond the shot itself.
  const { shots, removeShot } = useReportStore();
  // The place in `shots` of the picture seen large, or null while the viewer is closed: a click on
  // the second thumbnail sets 1.
  const [shown, setShown] = useState<number | null>(null);
  // The file input is hidden; the Add button opens it by calling `click` through this ref.
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <div className="flex flex-col gap-2.5 px-3.5 py-2.5">
      <div className="flex items-start gap-2.5">
        <Icon icon={Images} className="mt-0.5 text-secondary" />
        <div className="min-w-0 flex-1">
          <p className="font-name">Pictures</p>
          <p className="text-sm text-muted">
            Up to 4. Paste, drop or add them; they are made smaller before sending.
          </p>
        </div>
        <Button
          size="sm"
          disabled={shots.length >= REPORT_LIMITS.screenshots}
          onClick={() => chooser.current?.click()}
        >
          Add
        </Button>
        <input
          ref={chooser}
          type="file"
          accept="image/*"
          multiple
          hidden
          aria-label="Add pictures"
          onChange={({ target }) => {
            // Copied before the value is cleared, since clearing empties the input's `FileList`
            // and `onAdd` would get nothing. `files` can be null by its type, which gives an empty
            // array.
            const files = [...(target.files ?? [])];
            // So that the same file can be chosen again.
            target.value = "";
            onAdd(files);
          }}
        />
      </div>
      {shots.length > 0 && (
        <ul aria-label="Attached pictures" className="grid grid-cols-4 gap-2 narrow:grid-cols-2">
          {shots.map(({ id, url, source, bytes }, index) => (
            <li key={id} className="group relative overflow-hidden rounded-md border border-border">
              <button
                type="button"
                aria-label={`Show the ${source === "window" ? "screenshot" : "picture"} larger`}
                className="block aspect-4/3 w-full cursor-zoom-in"
                onClick={() => setShown(index)}
              >
                <img src={url} alt="" className="size-full object-cover" />
              </button>
              <Badge className="absolute bottom-1 left-1 bg-surface-popover">
                {source === "window" ? "Velmora" : formatMegabytes(bytes)}
              </Badge>
              <IconButton
                icon={X}
                label="Take out"
                size="xs"
                floating
                className="absolute top-1 right-1"
                onClick={() => removeShot(id)}
              />
            </li>
          ))}
        </ul>
      )}
      {problem && (
        <p role="alert" className="text-danger-text">
          {problem}
        </p>
      )}
      <ImageViewer
        images={shots.map(({ url, source }) => ({
          src: url,
          alt: source === "window" ? "Screenshot of Velmora" : "Attached picture",
        }))}
        index={shown}
        onIndexChange={setShown}
      />
    </div>
  );
}

/*
 * Lists generated media with a search, a kind filter and a model filter. The three filters go into
 * one query hook, whose pages are flattened into a single list that feeds the gallery, the filter
 * choices and the viewers. Scrolling near the end loads further pages. Below the filters the page
 * shows one state at a time: error, loading, gallery, nothing found or nothing made yet.
 */
import { useState } from "react";
import { describeError } from "../client/describe-error.ts";
import { isAudioModel, isVideoModel, useImageModels } from "../client/media-queries.ts";
import { useDebouncedValue } from "../client/use-debounced-value.ts";
import { AutoLoadMore } from "../kit/auto-load-more.tsx";
import { SearchField } from "../kit/search-field.tsx";
import { SegmentedControl } from "../kit/segmented-control.tsx";
import { Select } from "../kit/select.tsx";
import { GalleryViewers } from "./images/gallery-viewers.tsx";
import {
  ALL,
  formatStorageSize,
  type GalleryKind,
  galleryModels,
  galleryNoun,
  nothingFoundText,
} from "./images/gallery-words.ts";
import { ImagesEmptyState } from "./images/images-empty-state.tsx";
import { JustifiedGallery } from "./images/justified-gallery.tsx";
import { useGeneratedImages } from "./images/use-generated-images.ts";
import { LibraryPage } from "./library-page.tsx";
import { LoadingLine } from "./loading-line.tsx";

/**
 * Typing has to rest this long, in milliseconds, before the search goes out.
 */
const SEARCH_PAUSE_MS = 250;
const LOAD_MARGIN = 600;

/** Every picture, clip and sound that the person had made. */
export default function ImagesPage() {
  const [search, setSearch] = useState("");
  const [ref, setRef] = useState<string>(ALL);
  const [kind, setKind] = useState<GalleryKind>(ALL);
  // Null while no viewer is open; the gallery sets it and the viewers change or clear it.
  const [opened, setOpened] = useState<number | null>(null);
  // Trimmed before the delay, so a trailing space alone starts no new search. The field keeps
  // showing the raw text.
  const query = useDebouncedValue(search.trim(), SEARCH_PAUSE_MS);
  const { data: models = [] } = useImageModels();
  const list = useGeneratedImages({ query, ref, kind });

  // Empty while loading and after a failed first load too, so the rendering below checks error and
  // data before it calls the list empty.
  const items = list.data?.pages.flatMap((page) => page.items) ?? [];
  // Keeps the filter bar in place when a filter finds nothing; without it the person couldn't undo
  // the filter.
  const isFiltered = query !== "" || ref !== ALL || kind !== ALL;
  // A kind is offered if a model can make it or a loaded item has it. The chosen kind is always
  // offered as well, so its segment can't vanish when its list turns out empty.
  const offered = {
    videos:
      kind === "video" || models.some(isVideoModel) || items.some((one) => one.kind === "video"),
    sounds:
      kind === "audio" || models.some(isAudioModel) || items.some((one) => one.kind === "audio"),
  };
  // Read from the first page alone, not summed over the pages; it is 0 until that page arrives,
  // which hides the figure.
  const totalBytes = list.data?.pages[0]?.totalBytes ?? 0;
  // Built from the models and the loaded items together; the select appears only with two or more
  // to choose from.
  const modelOptions = galleryModels(models, items);

  // The loader's key is the item count, so it mounts anew when a page has added items. With
  // cancelRefetch off, asking for more during a running fetch leaves that fetch alone instead of
  // starting over.
  return (
    <LibraryPage
      title="Images"
      actions={
        totalBytes > 0 && (
          <span className="text-muted tabular-nums">{formatStorageSize(totalBytes)} in all</span>
        )
      }
    >
      {(items.length > 0 || isFiltered) && (
        <div className="mb-4 flex flex-wrap items-center gap-2">
          <SearchField
            aria-label="Search by prompt"
            placeholder="Search by prompt"
            value={search}
            onChange={(event) => setSearch(event.currentTarget.value)}
            className="min-w-48 flex-1"
          />
          {(offered.videos || offered.sounds || kind !== ALL) && (
            <SegmentedControl
              aria-label="Show"
              value={kind}
              onValueChange={setKind}
              items={[
                { value: ALL, label: "All" },
                { value: "image", label: "Images" },
                ...(offered.videos ? [{ value: "video", label: "Videos" } as const] : []),
                ...(offered.sounds ? [{ value: "audio", label: "Sounds" } as const] : []),
              ]}
            />
          )}
          {modelOptions.length >= 2 && (
            <Select
              aria-label="Model"
              value={ref}
              onValueChange={setRef}
              options={[{ value: ALL, label: "All models" }, ...modelOptions]}
            />
          )}
        </div>
      )}
      {list.error ? (
        <p role="alert" className="py-10 text-center text-danger-text">
          {describeError(list.error).message}
        </p>
      ) : !list.data ? (
        <LoadingLine label="Loading images" />
      ) : items.length > 0 ? (
        <>
          <JustifiedGallery items={items} onOpen={setOpened} />
          {list.hasNextPage && (
            <AutoLoadMore
              key={items.length}
              label="Show more"
              margin={LOAD_MARGIN}
              loading={list.isFetchingNextPage}
              load={() => list.fetchNextPage({ cancelRefetch: false })}
            />
          )}
        </>
      ) : isFiltered ? (
        <p className="py-10 text-center text-muted wrap-anywhere">
          {nothingFoundText(galleryNoun(kind, offered), query, kind)}
        </p>
      ) : (
        <ImagesEmptyState />
      )}
      <GalleryViewers items={items} opened={opened} onOpenedChange={setOpened} />
    </LibraryPage>
  );
}

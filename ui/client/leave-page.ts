// What waits for these waits until the page is gone, so that its buttons stay busy.
const untilGone = () => new Promise<never>(() => {});

export function reloadPage(): Promise<never> {
  location.reload();
  return untilGone();
}

export function goToPage(url: string): Promise<never> {
  location.assign(url);
  return untilGone();
}

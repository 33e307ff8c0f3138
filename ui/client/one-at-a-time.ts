/**
 * Never two runs at once, and a pause after each: however often it is asked for meanwhile, one more run
 * follows, which sees all that happened.
 */
export function oneAtATime(run: () => Promise<unknown>, pause: number): () => void {
  let isBusy = false;
  let isAskedAgain = false;
  const start = async () => {
    isBusy = true;
    do {
      isAskedAgain = false;
      await run();
      await new Promise((resolve) => setTimeout(resolve, pause));
    } while (isAskedAgain);
    isBusy = false;
  };
  return () => {
    if (isBusy) isAskedAgain = true;
    else void start();
  };
}

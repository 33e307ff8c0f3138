import { useEffect, useEffectEvent, useRef, useState } from "react";

const PLAYBACK_SPEEDS = [1, 1.25, 1.5, 2, 0.75];

/** The sound that can be heard: starting another one ends it. */
let currentAudio: HTMLAudioElement | null = null;

export interface PlaybackOptions {
  /** The length as far as it is known before the file is read. */
  seconds: number;
  /** Told at every frame, from 0 to 1: too often to draw anything anew for it. */
  onPlayed: (fraction: number) => void;
}

/** Plays a sound. The returned `element` goes into an `audio` element. */
export function usePlayback({ seconds, onPlayed }: PlaybackOptions) {
  const audio = useRef<HTMLAudioElement>(null);
  const [isPlaying, setIsPlaying] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const [duration, setDuration] = useState(seconds);
  const [second, setSecond] = useState(0);
  const [rate, setRate] = useState(1);

  const showPlace = useEffectEvent((time: number) => {
    const whole = audio.current?.duration || duration;
    onPlayed(whole > 0 && Number.isFinite(whole) ? Math.min(1, time / whole) : 0);
    setSecond(Math.floor(time));
  });
  useEffect(() => {
    if (!isPlaying) return;
    let frame = requestAnimationFrame(function follow() {
      showPlace(audio.current?.currentTime ?? 0);
      frame = requestAnimationFrame(follow);
    });
    return () => cancelAnimationFrame(frame);
  }, [isPlaying]);
  useEffect(() => {
    const element = audio.current;
    return () => {
      if (!element || element !== currentAudio) return;
      element.pause();
      currentAudio = null;
    };
  }, []);

  const toggle = () => {
    const element = audio.current;
    if (!element) return;
    if (!element.paused) {
      element.pause();
      return;
    }
    if (currentAudio !== element) currentAudio?.pause();
    currentAudio = element;
    element.play().catch((error: unknown) => {
      // It was paused before it had begun.
      if (!(error instanceof DOMException && error.name === "AbortError")) setHasFailed(true);
    });
  };

  /** To a share of the whole; nothing happens while the length isn't known. */
  const seek = (fraction: number) => {
    const element = audio.current;
    const whole = element && element.duration > 0 ? element.duration : duration;
    if (!element || !whole || !Number.isFinite(whole)) return;
    const time = Math.min(1, Math.max(0, fraction)) * whole;
    element.currentTime = time;
    onPlayed(time / whole);
    setSecond(Math.floor(time));
  };

  const nextSpeed = () => {
    const next = PLAYBACK_SPEEDS[(PLAYBACK_SPEEDS.indexOf(rate) + 1) % PLAYBACK_SPEEDS.length] ?? 1;
    setRate(next);
    if (audio.current) audio.current.playbackRate = next;
  };

  const element = {
    ref: audio,
    preload: "metadata",
    crossOrigin: "anonymous",
    onLoadedMetadata: () => {
      if (!audio.current) return;
      audio.current.playbackRate = rate;
      if (Number.isFinite(audio.current.duration)) setDuration(audio.current.duration);
    },
    onPlay: () => setIsPlaying(true),
    onPause: () => setIsPlaying(false),
    onEnded: () => {
      setIsPlaying(false);
      if (audio.current) audio.current.currentTime = 0;
      setSecond(0);
      onPlayed(0);
    },
    onError: () => {
      setIsPlaying(false);
      setHasFailed(true);
    },
  } as const;

  return { element, isPlaying, hasFailed, duration, second, rate, toggle, seek, nextSpeed };
}

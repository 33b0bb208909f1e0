import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { playable } from "../recordings";
import { tellSupport } from "../reports";
import { useTexts } from "../texts";
import { State } from "./state";
import * as texts from "./texts";

const mostAttempts = 6;

/**
 * A recording by the address that the program has given it, or the part of it between `start` and `end`. Each new `at`
 * leads there, also to where it was before, and may `play` on; `playing` hears where the video is while it goes on, and
 * where the player has moved it. All are seconds of the file.
 */
export const Video = (props: {
    url: string;
    start?: number;
    end?: number | undefined;
    at?: { second: number; play?: boolean } | undefined;
    playing?: (second: number) => unknown;
    /** It has been played to its end. */
    ended?: () => unknown;
    /** It was made for one scene, and is no recording of a match. */
    isClip?: boolean;
    /** It can't be played. */
    failed?: () => unknown;
}) => {
    const { url, start = 0, end, at } = props;
    const place = at?.second ?? start;
    const t = useTexts(texts);
    const video = useRef<HTMLVideoElement>(null);
    const [broken, setBroken] = useState(false);
    const [attempt, setAttempt] = useState({ url, count: 1 });
    const fail = (mediaStage: "element_error" | "play_rejected") => {
        const { error, readyState, networkState, currentTime, duration } = video.current ?? {};
        const ms = (seconds = 0) => (Number.isFinite(seconds) ? Math.round(seconds * 1000) : null);
        tellSupport("media_playback_error", {
            mediaStage,
            mediaErrorCode: error?.code,
            mediaReadyState: readyState,
            mediaNetworkState: networkState,
            mediaSourceKind: props.isClip ? "replay_clip" : "recorded_full_match",
            currentTimeMs: ms(currentTime),
            durationMs: ms(duration),
            requestedSeekMs: ms(place),
        });
        setBroken(true);
        props.failed?.();
    };
    // A busy machine's web view now and then fails to put a player together, once it knows the video. The next one works.
    const fallOut = () => {
        const count = attempt.url === url ? attempt.count : 1;
        const hasOnlyBegun = video.current?.readyState === HTMLMediaElement.HAVE_METADATA;
        if (hasOnlyBegun && count < mostAttempts) setTimeout(() => setAttempt({ url, count: count + 1 }), 400 * count);
        else fail("element_error");
    };
    useLayoutEffect(() => {
        const left = new AbortController();
        const play = async () => {
            const [address, { playRecording }] = await Promise.all([playable(url), import("../play_recording")]);
            const player = video.current;
            if (!player || left.signal.aborted) return;
            await playRecording(player, address, left.signal).catch((failure) => {
                if (player.src || left.signal.aborted) throw failure;
                player.src = address; // a saved clip, or a recording without an index
            });
        };
        setBroken(false);
        play().catch(() => left.signal.aborted || fail("play_rejected"));
        return () => {
            left.abort();
            video.current?.removeAttribute("src");
            video.current?.load(); // or the player and all that it has read stay for as long as the window
        };
    }, [url, attempt]);
    const jump = () => {
        if (!video.current) return;
        video.current.currentTime = place;
        if (at?.play) video.current.play().catch(() => {}); // another jump, or a player who stops it, comes first
    };
    useLayoutEffect(() => {
        if (video.current?.readyState) jump();
    }, [at, start]);
    if (broken) return <State kind="failed" text={t.videoFailed} />;
    return (
        <video
            ref={video}
            class="video"
            controls
            preload="metadata"
            onLoadedMetadata={jump}
            onTimeUpdate={({ currentTarget: playing }) => {
                if (playing.paused || playing.seeking) return;
                if (end !== undefined && playing.currentTime >= end) playing.pause();
                props.playing?.(playing.currentTime);
            }}
            onSeeked={({ currentTarget: { currentTime } }) => {
                if (Math.abs(currentTime - place) > 0.5) props.playing?.(currentTime); // else it has been led there
            }}
            onEnded={() => props.ended?.()}
            onError={fallOut}
        />
    );
};

import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { playable } from "../recordings";
import { useTexts } from "../texts";
import { State } from "./state";
import * as texts from "./texts";

/**
 * A recording by the address that the program has given it, or the part of it between `start` and `end`. A new `at`
 * jumps there; all are seconds of the file.
 */
export const Video = ({ url, start = 0, end, at }: { url: string; start?: number; end?: number; at?: number }) => {
    const t = useTexts(texts);
    const video = useRef<HTMLVideoElement>(null);
    const [source, setSource] = useState<string>();
    const [broken, setBroken] = useState(false);
    useLayoutEffect(() => {
        let isWanted = true;
        setBroken(false);
        playable(url).then((found) => isWanted && setSource(found), () => isWanted && setBroken(true));
        return () => void (isWanted = false);
    }, [url]);
    const jump = () => {
        if (video.current) video.current.currentTime = at ?? start;
    };
    useLayoutEffect(() => {
        if (video.current?.readyState) jump();
    }, [at, start]);
    if (broken) return <State kind="failed" text={t.videoFailed} />;
    return (
        <video
            ref={video}
            class="video"
            src={source}
            controls
            preload="metadata"
            onLoadedMetadata={jump}
            onTimeUpdate={({ currentTarget: playing }) => {
                if (end !== undefined && playing.currentTime >= end && !playing.paused) playing.pause();
            }}
            onError={() => setBroken(true)}
        />
    );
};

import { useLayoutEffect, useRef } from "preact/hooks";
import { ready } from "../areas/moments/kept_moments";
import { makeClips } from "../areas/moments/make_clips";
import { useEvent } from "../shared/hooks";
import type { Moment } from "./area";
import { usePlayer } from "./connection";

/** Between matches, clips of the player's moments are made here. A match needs the machine for itself. */
export const useClips = (moment: Moment) => {
    const player = usePlayer();
    const isFree = moment !== "match";
    const make = useRef<() => void>();
    useEvent(ready, () => make.current?.());
    useLayoutEffect(() => {
        if (!isFree || !player) return;
        const stop = new AbortController();
        let last = Promise.resolve();
        make.current = () => void (last = last.then(() => makeClips(stop.signal)));
        make.current();
        return () => {
            make.current = undefined;
            stop.abort();
        };
    }, [isFree, player]);
};

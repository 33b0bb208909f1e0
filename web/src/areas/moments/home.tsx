import { useLayoutEffect, useState } from "preact/hooks";
import { usePlayer } from "../../main/connection";
import { Notice } from "../../shared/parts";
import { open } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import { askMoments } from "./kept_moments";
import * as texts from "./texts";

let isOffered = false; // the program says so only once

/** Tells a player whose matches are recorded of his moments. */
export default () => {
    const t = useTexts(texts);
    const player = usePlayer();
    const [shown, setShown] = useState(isOffered);
    const show = (now: boolean) => setShown((isOffered = now));
    useLayoutEffect(() => {
        if (player && !isOffered) askMoments<object | null>("intro").then((told) => told && show(true), () => {});
    }, [player]);
    if (!shown) return null;
    const look = () => {
        show(false);
        open("/matches/moments");
    };
    return <Notice tone="info" text={t.intro} action={{ text: t.look, do: look }} dismiss={() => show(false)} />;
};

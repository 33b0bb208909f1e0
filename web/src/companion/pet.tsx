import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { call } from "../shared/call";
import { steadyNow } from "../shared/clock";
import { useEnd, useEvent } from "../shared/hooks";
import { readingMs } from "../shared/reading_time";
import { useSource } from "../shared/source";
import { blockedBy } from "./blocked_notice";
import { type Posture, type Temper, temperOf } from "./figure";
import { drag, setLarge, useBlinking, useIsLarge, useRegions } from "./figure_window";
import { useHearing } from "./hearing";
import { DressedFigure, usePicture } from "./look";
import { openToRead, playOn, showPanel } from "./panel_window";
import { useGestures } from "./pointer";
import type { VisibleReply } from "./reply";
import { endReply, ReplyCard } from "./reply_card";
import { isAsleep, postureOf, type Runtime, runtime, showsNotice, type Wish } from "./runtime";

const isBlocked = ({ railGovernor }: Runtime) => blockedBy(railGovernor?.blockReasons ?? []) !== undefined;
const closeNotice = () => showPanel("blocking_panel", false);

const latest = async () => {
    await runtime.again();
    return runtime.known.value;
};

const click = async () => {
    const now = await latest();
    if (!now) return;
    if (isAsleep(now)) await call("companion_session_route_shortcut", { intent: "wake" });
    else if (showsNotice(now)) await closeNotice();
    else await showPanel(isBlocked(now) ? "blocking_panel" : "input_panel");
};

// While the notice is there, the program opens neither text box nor menu.
const openMenu = async () => {
    const now = await latest();
    if (now && showsNotice(now)) await closeNotice();
    await showPanel("menu_panel");
};

/** The notice goes with what it tells of. */
const useNoticeEnd = () => {
    const { value: isOver } = useSource(runtime, (now) => showsNotice(now) && !isBlocked(now));
    useLayoutEffect(() => {
        if (isOver) void closeNotice().catch(reportError);
    }, [isOver]);
};

/** A reply that has no window of its own: the figure grows until it has been read. */
const useOwnReply = (large: boolean) => {
    const [reply, setReply] = useState<{ itemId: string; text: string; until: number; wasLarge: boolean }>();
    useEvent<VisibleReply & { presentationSurface: string }>("tarn:companion-session-visible-reply", ({ itemId, text, presentationSurface }) => {
        if (presentationSurface !== "anchor_fallback" || !text) return;
        setReply((before) => ({ itemId, text, until: steadyNow() + 2 * readingMs(text), wasLarge: before?.wasLarge ?? large }));
        void setLarge(true).catch(reportError);
    });
    const close = () => {
        if (!reply) return;
        if (!reply.wasLarge) void setLarge(false).catch(reportError);
        void endReply(reply.itemId).catch(reportError);
        setReply(undefined);
    };
    useEnd(reply?.until, close);
    return { text: large ? reply?.text : undefined, close };
};

const postureWhile = { hears: "listening", reads: "thinking" } as const;

export const Pet = ({ temper: first }: { temper: Temper }) => {
    const [temper, setTemper] = useState(first);
    const large = useIsLarge();
    const blinks = useBlinking();
    const { hearing, wish, hold } = useHearing();
    const reply = useOwnReply(large);
    const { value: known = "rest" } = useSource(runtime, postureOf);
    const posture: Posture = reply.text ? "answering" : hearing ? postureWhile[hearing] : known;
    const picture = usePicture(posture);
    const [drawn, setDrawn] = useState<string>();
    useRegions(temper, posture, large, picture && drawn, reply.text);
    useNoticeEnd();

    useEvent<{ persona: string }>("tarn:companion-native-persona", ({ persona }) => setTemper(temperOf(persona)));
    useEvent<Wish>("tarn:companion-wish", ({ listens, large: grows, hide }) => {
        if (listens !== undefined) wish(listens);
        if (grows !== undefined) void setLarge(grows).catch(reportError);
        if (hide) void call("companion_close_native_window").catch(reportError);
    });
    const held = useRef(false);
    const hear = async () => {
        held.current = true;
        await openToRead(); // what it has heard
        if (held.current) await hold(true, "figure_held");
    };
    const gestures = useGestures({
        click: () => void click().catch(reportError),
        menu: () => void openMenu().catch(reportError),
        drag: () => void drag().catch(reportError),
        hold: () => void hear().catch(reportError),
        letGo: (meant) => {
            held.current = false;
            void hold(false, meant ? "released" : "cancelled").then(playOn).catch(reportError);
        },
    });
    return (
        <div class="pet">
            <div class="figure-place" {...gestures}>
                <DressedFigure picture={picture} drawn={setDrawn} temper={temper} posture={posture} large={large} blinks={blinks} />
            </div>
            {reply.text && <ReplyCard text={reply.text} close={reply.close} />}
        </div>
    );
};

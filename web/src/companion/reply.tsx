import { useLayoutEffect } from "preact/hooks";
import { call } from "../shared/call";
import { withSteadyEnd } from "../shared/clock";
import { useEnd } from "../shared/hooks";
import { readingMs } from "../shared/reading_time";
import { source, useSource } from "../shared/source";
import { voiceControl } from "../shared/speaker";
import { useFit } from "./panel_window";
import { endReply, ReplyCard } from "./reply_card";

export interface VisibleReply {
    itemId: string;
    text: string;
}
interface Caption extends VisibleReply {
    expiresAtMs: number;
}

const reply = source<VisibleReply | null>({
    ask: "companion_session_claim_visible_reply",
    event: "tarn:companion-session-visible-reply",
    brings: "value",
});

/** Of what is said about the player's team at the end of champion select. */
const caption = source<Caption | null>({
    ask: async () => (await voiceControl<{ caption: Caption | null }>("draft_summary", { action: "get_caption" })).caption,
    event: "tarn:draft-summary-caption",
    brings: "value",
    arrived: (told) => told && withSteadyEnd(told),
});

const compact = 70;
const standard = 130;
const modeOf = (height: number) => (height <= compact ? "compact" : height <= standard ? "standard" : "expanded");

const acknowledge = ({ itemId }: VisibleReply) => call("companion_session_ack_visible_reply", { itemId });
const hide = async ({ itemId }: VisibleReply, reason: string) => {
    await endReply(itemId);
    await call("companion_reply_panel_hide", { reason });
    await reply.again();
};

const Shown = ({ of, close }: { of: VisibleReply; close: () => Promise<unknown> }) => {
    useFit((height) => call("companion_reply_panel_resize", { itemId: of.itemId, height, layoutMode: modeOf(height) }));
    return <ReplyCard text={of.text} close={() => void close().catch(reportError)} />;
};

/** Twice the time it takes to read: the player may be busy. */
const ReadReply = ({ of }: { of: VisibleReply }) => {
    useLayoutEffect(() => {
        void acknowledge(of).catch(reportError);
        const timer = setTimeout(() => void hide(of, "read").catch(reportError), 2 * readingMs(of.text));
        return () => clearTimeout(timer);
    }, [of]);
    return <Shown of={of} close={() => hide(of, "player_closes")} />;
};

const ReadCaption = ({ of }: { of: Caption }) => {
    useEnd(of.expiresAtMs, () => void caption.again());
    return <Shown of={of} close={() => voiceControl("draft_summary", { action: "dismiss", itemId: of.itemId })} />;
};

export const Reply = () => {
    const { value: said } = useSource(reply);
    const { value: read } = useSource(caption);
    if (said) return <ReadReply key={said.itemId} of={said} />;
    return read ? <ReadCaption key={read.itemId} of={read} /> : null;
};

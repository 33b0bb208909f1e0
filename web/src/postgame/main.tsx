import { render } from "preact";
import { useRef, useState } from "preact/hooks";
import { call } from "../shared/call";
import { firstLocale, useEvent, useLocale } from "../shared/hooks";
import type { Locale } from "../shared/texts";
import { showOnly } from "../shared/visible_areas";
import { Card, type Rating } from "./card";
import type { Debrief } from "./review";

const ask = <T,>(payload: object) => call<T>("overlay_postgame_popup_action", { payload });

interface Verdict {
    status: "ready" | "disabled" | "changed" | "failed";
    state?: { rating?: Rating | null; body_sha256: string };
}
const verdict = (debrief: Debrief, request: object) =>
    ask<Verdict>({
        action: "review-rating",
        request: { gameId: String(debrief.gameId), locale: debrief.locale ?? "zh-CN", ...request },
    }).catch((): Verdict => ({ status: "failed" }));

const Page = ({ first }: { first: Locale }) => {
    useLocale(first);
    const [debrief, setDebrief] = useState<Debrief | null>(null);
    const [rated, setRated] = useState<Verdict>();
    const latest = useRef<Debrief | null>(null);
    // An answer about a review that has gone meanwhile says nothing of this one.
    const learn = async (about: Debrief, request: object) => {
        const answer = await verdict(about, request);
        if (latest.current === about) setRated(answer);
    };
    useEvent<Debrief>("tarn:postgame-popup-data", (news) => {
        latest.current = news;
        setDebrief(news);
        setRated(undefined);
        if (news.success) void learn(news, { action: "read" });
    });
    if (!debrief) return null;
    const { state } = rated ?? {};
    return (
        <Card
            debrief={debrief}
            rating={rated?.status === "ready" ? (state?.rating ?? null) : undefined}
            rate={(rating) => learn(debrief, { action: "write", bodySha256: state?.body_sha256, rating })}
            fit={(height) => ask({ action: "fit", height }).catch(reportError)}
            act={(action, at) => ask({ action, gameId: debrief.gameId, at }).catch(reportError)}
        />
    );
};

render(<Page first={await firstLocale()} />, document.body);
showOnly(".card");

// Answered by the event above.
ask({ action: "ready" }).catch(reportError);

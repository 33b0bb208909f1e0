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
    state?: Rating & { body_sha256: string };
}
const verdict = (debrief: Debrief, request: object) =>
    ask<Verdict>({
        action: "review-rating",
        request: { gameId: String(debrief.gameId), locale: debrief.locale ?? "zh-CN", ...request },
    }).catch((): Verdict => ({ status: "failed" }));

const Page = ({ first }: { first: Locale }) => {
    useLocale(first);
    const [debrief, setDebrief] = useState<Debrief | null>(null);
    const [rated, setRated] = useState<Verdict["state"]>();
    const [isLost, setLost] = useState(false);
    const latest = useRef<Debrief | null>(null);
    const tell = async (about: Debrief, request: object, rating?: Rating) => {
        const { status, state } = await verdict(about, request);
        if (latest.current !== about) return; // it says nothing of the review that has come meanwhile
        if (state || status === "disabled") setRated(state && { ...state, ...rating });
        if (rating) setLost(status !== "ready");
        if (rating && status === "changed") await tell(about, { action: "read" });
    };
    useEvent<Debrief>("tarn:postgame-popup-data", (news) => {
        latest.current = news;
        setDebrief(news);
        setRated(undefined);
        setLost(false);
        if (news.success) void tell(news, { action: "read" });
    });
    if (!debrief) return null;
    return (
        <Card
            debrief={debrief}
            rated={
                rated && {
                    given: rated,
                    isLost,
                    rate: (rating) => tell(debrief, { action: "write", bodySha256: rated.body_sha256, ...rating }, rating),
                }
            }
            fit={(height) => ask({ action: "fit", height }).catch(reportError)}
            act={(action, at) => ask({ action, gameId: debrief.gameId, at }).catch(reportError)}
        />
    );
};

render(<Page first={await firstLocale()} />, document.body);
showOnly(".card");

// Answered by the event above.
ask({ action: "ready" }).catch(reportError);

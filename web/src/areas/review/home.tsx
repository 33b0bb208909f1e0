import { useState } from "preact/hooks";
import { type Debrief, readReview, sentencesOf } from "../../postgame/review";
import { useEvent } from "../../shared/hooks";
import { Button, Section } from "../../shared/parts";
import { open } from "../../shared/router";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { outcome, useNewestMatches } from "../matches/matches";
import { storedReview } from "./reviews";
import "./review.css";
import * as texts from "./texts";

const Lesson = ({ id, told, win }: { id: number; told?: Debrief; win?: boolean }) => {
    const t = useTexts(texts);
    const { value: stored } = useSource(storedReview(String(id)));
    const focus = told ? sentencesOf(told).focus : readReview(stored?.data?.data).focus;
    if (!focus && win === undefined) return null;
    return (
        <Section title={focus ? t.next : win ? t.won : t.lost}>
            <article class="review-text">
                {focus && <h3>{focus}</h3>}
                <div class="review-buttons">
                    <Button main do={() => open(`/matches/${id}/review`)}>
                        {t.toReview}
                    </Button>
                </div>
            </article>
        </Section>
    );
};

/** What to do better next time, from the review of the newest match. */
export default () => {
    const newest = useNewestMatches().value?.matches[0];
    const [told, setTold] = useState<Debrief>();
    useEvent<Debrief>("tarn:postgame-popup-data", (debrief) => setTold(debrief.success ? debrief : undefined));
    // The card knows a match before the list does.
    const id = Math.max(newest?.gameId ?? 0, told?.gameId ?? 0);
    if (!id) return null;
    return <Lesson id={id} told={told?.gameId === id ? told : undefined} win={newest?.gameId === id ? outcome(newest) : undefined} />;
};

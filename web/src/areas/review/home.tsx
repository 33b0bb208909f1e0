import { useState } from "preact/hooks";
import { useMoment } from "../../main/moment";
import { type Debrief, readReview, sentencesOf } from "../../postgame/review";
import { useEvent } from "../../shared/hooks";
import { Button, Section } from "../../shared/parts";
import { open } from "../../shared/router";
import { session } from "../../shared/session";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { type Match, outcome, useNewestMatches } from "../matches/matches";
import { storedReview } from "./reviews";
import "./review.css";
import * as texts from "./texts";

const Lesson = ({ id, told, win }: { id: number; told?: Debrief; win?: boolean }) => {
    const t = useTexts(texts);
    const { value: stored } = useSource(storedReview(String(id)));
    const focus = told ? sentencesOf(told).focus : readReview(stored?.data?.data).focus;
    const { value: user } = useSource(session);
    if (!focus && win === undefined) return null;
    return (
        <Section title={focus ? t.next : win ? t.won : t.lost}>
            <article class="review-text">
                {focus && <h3>{focus}</h3>}
                <div class="review-buttons">
                    {/* Who is signed out has to sign in first: that is the main button then. */}
                    <Button main={user !== null} do={() => open(`/matches/${id}/review`)}>
                        {t.toReview}
                    </Button>
                </div>
            </article>
        </Section>
    );
};

const matchAtLeastMs = 600_000; // with its draft

/** As a match ends, the list's newest is still the one before: nobody is told that he lost when he has just won. */
const useIsThis = () => {
    const isEnd = useMoment() === "end";
    const [opened] = useState(Date.now);
    return ({ gameCreation, gameDuration }: Match) => !isEnd || gameCreation + gameDuration * 1000 > opened - matchAtLeastMs;
};

/** What to do better next time, from the review of the newest match. */
export default () => {
    const newest = useNewestMatches().value?.matches[0];
    const isThis = useIsThis();
    const [told, setTold] = useState<Debrief>();
    useEvent<Debrief>("tarn:postgame-popup-data", (debrief) => setTold(debrief.success ? debrief : undefined));
    // The card knows a match before the list does.
    const id = Math.max(newest?.gameId ?? 0, told?.gameId ?? 0);
    if (!id) return null;
    return <Lesson id={id} told={told?.gameId === id ? told : undefined} win={newest?.gameId === id && isThis(newest) ? outcome(newest) : undefined} />;
};

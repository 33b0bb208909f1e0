import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { Button } from "../shared/parts/button";
import { useTexts } from "../shared/texts";
import { Outcome, WorthSeeing } from "./match";
import { type Debrief, sentencesOf } from "./review";
import * as texts from "./texts";

/** What the player thinks of the review, as far as he has said it. */
export interface Rating {
    rating?: "useful" | "not_useful" | null;
    reasons?: readonly string[];
}

const Sentences = ({ debrief }: { debrief: Debrief }) => {
    const t = useTexts(texts);
    const { title, others, ...told } = sentencesOf(debrief);
    return (
        <>
            {title && <h1>{title}</h1>}
            <dl>
                {(["praise", "issue", "focus"] as const).map(
                    (part) =>
                        told[part] && (
                            <div class={part}>
                                <dt>{t[part]}</dt>
                                <dd>{told[part]}</dd>
                            </div>
                        ),
                )}
            </dl>
            {others.map((line) => (
                <p>{line}</p>
            ))}
        </>
    );
};

const told = "the service for reviews is known to be missing";
const isNeverThere = ({ error_code: code }: Debrief) => code === "not_offered";

/** Why there is no review, and what to do. That there never is one is said once: under the first match that it concerns. */
const Missing = (debrief: Debrief) => {
    const { gameId, title, subtitle } = debrief;
    const [isNews] = useState(() => !isNeverThere(debrief) || [null, String(gameId)].includes(localStorage.getItem(told)));
    useLayoutEffect(() => {
        if (isNeverThere(debrief) && isNews) localStorage.setItem(told, String(gameId));
    }, []);
    if (!isNews || !title) return null;
    return (
        <>
            <small>{title}</small>
            {!isNeverThere(debrief) && subtitle && <p class="advice">{subtitle}</p>}
        </>
    );
};

interface Rated {
    given: Rating;
    /** What he said last didn't get through. */
    isLost?: boolean;
    rate: (rating: Rating) => unknown;
}

const Verdict = ({ given, isLost, rate }: Rated) => {
    const t = useTexts(texts);
    const choice = (text: string, rating: Rating) => (
        <button type="button" class="quiet" onClick={() => void rate(rating)}>
            {text}
        </button>
    );
    const isUnexplained = given.rating === "not_useful" && !given.reasons?.length;
    return (
        <div class="verdict" role="status">
            {!given.rating && [choice(t.useful, { rating: "useful" }), choice(t.notUseful, { rating: "not_useful" })]}
            {given.rating && <small>{isUnexplained ? t.why : t.thanks}</small>}
            {isUnexplained && Object.entries(t.reasons).map(([reason, text]) => choice(text, { rating: "not_useful", reasons: [reason] }))}
            {isLost && <small class="lost">{t.lost}</small>}
        </div>
    );
};

/** The card after a match. Without `rated`, nobody wants to know what the player thinks of it. */
export const Card = (props: {
    debrief: Debrief & { smoothModeUsed?: boolean };
    rated?: Rated;
    /** The review opens at a second of the match, if there is one. */
    act: (action: "close" | "login" | "open-review", second?: number) => unknown;
    /** The window is as tall as the card. */
    fit: (height: number) => unknown;
}) => {
    const t = useTexts(texts);
    const { debrief, act } = props;
    const { match } = debrief;
    const card = useRef<HTMLElement>(null);
    const height = useRef(0);
    useLayoutEffect(() => {
        const now = Math.ceil(card.current!.offsetHeight);
        if (now !== height.current) props.fit((height.current = now));
    });
    return (
        <main class="card" ref={card}>
            <button type="button" class="close" aria-label={t.close} onClick={() => void act("close")}>
                ×
            </button>
            <article>
                {match && <Outcome {...match} />}
                {debrief.success ? (
                    <Sentences debrief={debrief} />
                ) : match ? (
                    <>
                        <WorthSeeing {...match} open={(second) => act("open-review", second)} />
                        <Missing key={debrief.gameId} {...debrief} />
                    </>
                ) : (
                    <>
                        <h1>{debrief.title}</h1>
                        <p>{debrief.subtitle}</p>
                    </>
                )}
                {debrief.smoothModeUsed && <small>{t.smooth}</small>}
            </article>
            <footer>
                {debrief.promptLogin ? (
                    <Button main do={() => act("login")}>
                        {t.signIn}
                    </Button>
                ) : (
                    <Button main do={() => act("open-review")}>
                        {debrief.success ? t.review : (!isNeverThere(debrief) && debrief.ctaLabel) || t.match}
                    </Button>
                )}
                {debrief.success && props.rated && <Verdict {...props.rated} />}
            </footer>
        </main>
    );
};

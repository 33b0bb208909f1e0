import { useEffect, useRef, useState } from "preact/hooks";
import { useEvent } from "../shared/hooks";
import { native } from "../shared/native";
import { useTexts } from "../shared/texts";
import { bestOf, Grade } from "./grades";
import { useReceipt } from "./receipt";
import * as texts from "./texts";

interface Rect {
    x: number;
    y: number;
    width: number;
    height: number;
}

interface Augment {
    offeredIndex: number;
    grade?: string;
    loading?: boolean;
    no_data?: boolean;
    recognition_missing?: boolean;
}

/** What the program says of an offer. Its own texts are Chinese, so this page has words of its own. */
export interface AugmentOffer {
    presentation?: string;
    currentAugments?: Augment[];
    runtime?: {
        panelVisible?: boolean;
        choiceUnavailable?: boolean;
        unavailableReason?: string;
        refreshing?: boolean;
        deliveryDiagnostic?: { mayhemRuntimeGeneration: number; refreshGeneration: number; publishSeq: number };
        debug?: {
            overlayBounds?: Rect | null;
            cards?: { offeredIndex: number; ratingRect?: Rect | null; absoluteRect?: Rect | null }[];
        };
    };
}

/** In the card's rating row, else along its lower edge. */
const middleOf = ({ ratingRect, absoluteRect }: { ratingRect?: Rect | null; absoluteRect?: Rect | null }) => {
    const row = ratingRect ?? (absoluteRect && { ...absoluteRect, y: absoluteRect.y + 0.8 * absoluteRect.height, height: 0.2 * absoluteRect.height });
    return row && { x: row.x + row.width / 2, y: row.y + row.height / 2 };
};

const bestGrade = (augments: Augment[]) => bestOf(augments.flatMap(({ grade }) => (grade ? [grade] : [])));

/** "tarn:mayhem-choice-question": the player has asked the coach which augment to take. */
interface ChoiceQuestion {
    requestId: string;
    publishSeq: number;
}

/** Tells the coach which of the cards have the best grade, if he means those that are shown. */
const useChoiceQuestion = (offer: AugmentOffer) => {
    const shown = useRef(offer);
    shown.current = offer;
    useEvent<ChoiceQuestion>("tarn:mayhem-choice-question", ({ requestId, publishSeq }) => {
        const { currentAugments = [], runtime } = shown.current;
        if (runtime?.deliveryDiagnostic?.publishSeq !== publishSeq) return;
        const best = bestGrade(currentAugments);
        const slots = currentAugments.filter(({ grade }) => grade && grade === best).map(({ offeredIndex }) => offeredIndex);
        native.invoke("overlay_mayhem_choice_question_reply", { payload: { requestId, publishSeq, slots } }).catch(reportError);
    });
};

const longestWaitMs = 10_000;

/** A grade may stay out for good: nobody could read the card, or nobody answers. */
const Busy = () => {
    const t = useTexts(texts);
    const [isLate, setLate] = useState(false);
    useEffect(() => {
        const timer = setTimeout(() => setLate(true), longestWaitMs);
        return () => clearTimeout(timer);
    }, []);
    return isLate ? <small>{t.unavailable}</small> : <small class="busy">{t.busy}</small>;
};

/** One grade on each card that the game offers. */
export const Augments = ({ offer }: { offer: AugmentOffer }) => {
    const t = useTexts(texts);
    const { currentAugments = [], runtime } = offer;
    useChoiceQuestion(offer);
    useReceipt(offer);
    const window = runtime?.debug?.overlayBounds;
    if (offer.presentation !== "overlay_mayhem_augments" || !runtime?.panelVisible || !window) return null;
    if (currentAugments.every((augment) => augment.recognition_missing)) return null; // any text in that row may look like a card
    if (runtime.unavailableReason === "not_offered" && !currentAugments.some(({ grade }) => grade)) return null; // as his settings say

    const best = bestGrade(currentAugments);
    const said = ({ grade, loading, recognition_missing }: Augment) => {
        if (grade) return <Grade grade={grade} best={grade === best} />;
        if (runtime.choiceUnavailable) return <small>{t.unavailable}</small>;
        return loading || recognition_missing ? <Busy /> : <small>{t.unrated}</small>;
    };
    return (
        <>
            {currentAugments.map((augment) => {
                const card = runtime.debug?.cards?.find(({ offeredIndex }) => offeredIndex === augment.offeredIndex);
                const middle = card && middleOf(card);
                if (!middle) return null;
                return (
                    <p key={augment.offeredIndex} class="augment" style={{ left: `${middle.x - window.x}px`, top: `${middle.y - window.y}px` }}>
                        {said(augment)}
                    </p>
                );
            })}
        </>
    );
};

import { useTexts } from "../../shared/texts";
import { goalTexts, type TrainingQuestion, useTrainingQuestion } from "../../shared/training";
import * as texts from "./texts";

/** Whether the player takes on his training goal in the match that comes. */
export const Question = ({ asked }: { asked?: TrainingQuestion | null }) => {
    const t = useTexts(texts);
    const { question, failure, decide } = useTrainingQuestion(asked);
    if (!question) return null;
    const { canAccept, decision } = question;
    return (
        <>
            <h2>{goalTexts(question.challengeId)?.title}</h2>
            <p role="status">{failure ? t.notAnswered : question.statusLabel}</p>
            {canAccept && (
                <p class="answers">
                    {decision !== "accepted" && (
                        <button type="button" onClick={() => decide("accepted")}>
                            {t.train}
                        </button>
                    )}
                    {decision !== "skipped" && (
                        <button type="button" onClick={() => decide("skipped")}>
                            {t.dontTrain}
                        </button>
                    )}
                </p>
            )}
        </>
    );
};

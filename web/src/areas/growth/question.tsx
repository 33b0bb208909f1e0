import { selectionNow } from "../../shared/champion_select";
import { wordsFor } from "../../shared/errors";
import { Button, Section } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { goalTexts, useTrainingQuestion } from "../../shared/training";
import * as texts from "./training_texts";
import "./growth.css";

/** In champion select: does the player take on his training goal in this match? */
export default () => {
    const t = useTexts(texts);
    const { question, failure, decide } = useTrainingQuestion(useSource(selectionNow, ({ training }) => ({ training })).value?.training);
    if (!question) return null;
    const { canAccept, decision, challengeId, statusLabel } = question;
    const goal = goalTexts(challengeId);
    return (
        <Section title={t.question} note={goal?.title}>
            <p class="growth-note">{goal?.summary}</p>
            <p class="growth-note" role="status">
                {failure ? wordsFor(failure, t.errors) : statusLabel}
            </p>
            {canAccept && (
                <div class="growth-answers">
                    {decision !== "accepted" && <Button do={() => decide("accepted")}>{t.accept}</Button>}
                    {decision !== "skipped" && <Button do={() => decide("skipped")}>{t.skip}</Button>}
                </div>
            )}
        </Section>
    );
};

import { championName } from "../../shared/champions";
import { dayAndTime, matchTime } from "../../shared/formats";
import { Button, Section, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { useNewestMatches } from "../matches/matches";
import { nameOf } from "./lesson_books";
import * as lessonTexts from "./lesson_texts";
import { library, matchShown, type Snapshot } from "./reminder_library";
import * as texts from "./reviewed_texts";

// Nothing tells when the last match has been looked at.
const reviewed = source<Snapshot>({
    ask: "coach_voice_control",
    args: { payload: { op: "reminder_library", action: "snapshot" } },
    every: 4000,
    running: ({ session }) => session.postGame && session.postgameReview === null,
});

// The surest first: what was spoken once was heard.
const ways = ["audio", "sound", "caption_only", "unknown"] as const;

/** Whether the reminders were heard that he had made from earlier matches, under the match that each came from. */
export const HeardAgain = () => {
    const t = useTexts(texts);
    const matches = useNewestMatches().value?.matches ?? [];
    const { reviewSources } = useSource(library).value ?? {};
    const snapshot = useSource(reviewed).value;
    const session = snapshot && matchShown(snapshot.session);
    if (!(session?.postGame || session?.postgameReview) || !reviewSources?.length) return null;
    const review = session.postgameReview;
    const nameOf = (id: string) => {
        const match = matches.find(({ gameId }) => String(gameId) === id);
        return match ? `${championName(match.championId, match.championName ?? "")}, ${dayAndTime(match.gameCreation)}` : t.match(id);
    };
    const heard = (review && review.reviewSourcePlaybackByGame) || [];
    const wasRecorded = review && !review.unavailableReason;
    return (
        <Section title={t.title}>
            {(review === false || (review && !wasRecorded)) && (
                <>
                    <p class="reminder-note">{review ? t.notRecorded : t.unknown}</p>
                    <Button do={() => open("/settings/recording")}>{t.toRecording}</Button>
                </>
            )}
            {!review && review !== false && <State kind="loading" text={t.waiting} />}
            {wasRecorded && !heard.length && <State kind="empty" text={t.none} />}
            {heard.map(({ sourceGameId, modes }) => (
                <button key={sourceGameId} type="button" class="heard-again" onClick={() => open(`/matches/${sourceGameId}/scenes`)}>
                    <b>{nameOf(sourceGameId)}</b>
                    <small>{t.heard[ways.find((way) => modes.includes(way)) ?? "unknown"]}</small>
                </button>
            ))}
        </Section>
    );
};

/** What was heard of each lesson, and why the rest wasn't. */
export const LessonsOfMatch = ({ snapshot: { session } }: { snapshot: Snapshot }) => {
    const t = useTexts(texts);
    const names = useTexts(lessonTexts);
    if (!session.teachingCards?.length) return null;
    return (
        <Section title={t.lessons}>
            {session.teachingCards.map(({ id, name, original, matchFallback, sentences }) => (
                <div key={id} class="lesson-heard">
                    <b>{nameOf({ name, text: original }, names)}</b>
                    {matchFallback && <small>{matchFallback}</small>}
                    {sentences.map((sentence) => (
                        <p key={sentence.id}>
                            {sentence.subtitle ?? sentence.spoken ?? sentence.original}
                            <small>{sentence.played ? t.played(matchTime(sentence.startedGameTime ?? 0)) : sentence.reason}</small>
                        </p>
                    ))}
                </div>
            ))}
        </Section>
    );
};

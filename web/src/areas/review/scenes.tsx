import { useState } from "preact/hooks";
import type { PageProps } from "../../main/area";
import { matchTime, signed } from "../../shared/formats";
import { Failed, List, Page, Section, State, TimeChart, Video } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { useMatchTitle } from "../matches/match_title";
import ReminderFromScene from "../reminders/from_scene";
import { deathsOf, goldOf, hasLanes, matchFacts } from "./facts";
import { Highlights } from "./highlights";
import { type Asked, clipOf, coachNotes, type Manifest, playback, type Scene, sceneAt, sentencesIn, timeOf, useSceneWords } from "./recorded_scenes";
import { SceneFromReplay, WholeReplay } from "./replay";
import "./review.css";
import { Rift } from "./rift";
import * as texts from "./texts";

const CoachNotes = (about: Asked) => {
    const t = useTexts(texts);
    const { value } = useSource(coachNotes(about));
    const sentences = value ? sentencesIn(value) : [];
    if (!sentences.length) return null;
    return (
        <Section title={t.coachSaid}>
            {sentences.map(({ time, text }) => (
                <p class="scene-words">
                    <time>{matchTime(time)}</time>
                    {text}
                </p>
            ))}
        </Section>
    );
};

/**
 * The whole match with the player's deaths, and who was where at the moment that is shown. It keeps its room while it is
 * loading: the buttons below stay in place.
 */
const Course = ({ id, at, open }: { id: string; at?: number; open: (second: number) => unknown }) => {
    const t = useTexts(texts);
    const { value, failure } = useSource(matchFacts(id));
    if (failure && !value) return null;
    const gold = value ? goldOf(value.payload) : [];
    return (
        <Section title={t.deaths}>
            <TimeChart
                lines={gold.length > 1 ? [{ name: t.gold, tone: "accent", points: gold }] : []}
                length={value?.payload.core.match.duration_s ?? 1800}
                at={at}
                marks={value && deathsOf(value)}
                open={open}
                format={signed}
            />
            {at !== undefined && (!value || hasLanes(value.payload)) && <Rift facts={value} second={at} />}
        </Section>
    );
};

const Scenes = (props: { id: string; scenes: readonly Scene[]; chosen?: Scene; open: (scene: Scene) => unknown }) => {
    const wordsOf = useSceneWords(props.id);
    return (
        <List
            items={props.scenes}
            selected={props.chosen?.scene_id}
            row={(scene) => (
                <span key={scene.scene_id} class="scene-words">
                    <time>{matchTime(timeOf(scene))}</time>
                    {wordsOf(scene)}
                </span>
            )}
            open={props.open}
        />
    );
};

/** Seconds before a scene's moment: he wants to see how it came to that. */
const leadIn = 8;

/** The scenes of a match beside the video of the one that the player has chosen. */
const Watch = (props: { manifest: Manifest; gameId: number; accountKey?: string; at?: number }) => {
    const t = useTexts(texts);
    const title = useMatchTitle(String(props.gameId));
    const { scenes, recommended_scene_ids: best } = props.manifest;
    // A second click on the same scene leads back to its beginning: a new place, though the same second.
    const placeOf = (scene: Scene | undefined) => ({ scene, at: { second: Math.max(0, (scene?.video_seek_time ?? 0) - leadIn), play: true } });
    const [{ scene: chosen, at }, setChosen] = useState(() => placeOf(props.at === undefined ? undefined : sceneAt(scenes, props.at)));
    const [playing, setPlaying] = useState<number>(); // the match's second that a video has come to
    const open = (next: Scene) => {
        setChosen(placeOf(next));
        setPlaying(undefined);
    };
    // More may be known of it by now.
    const scene = chosen && (scenes.find(({ scene_id: id }) => id === chosen.scene_id) ?? sceneAt(scenes, timeOf(chosen)));
    const recommended = scenes.filter(({ scene_id: id }) => best.includes(id));
    const others = scenes.filter(({ scene_id: id }) => !best.includes(id));
    const id = String(props.gameId);
    const clip = scene && clipOf(scene);
    const seek = scene?.video_seek_time;
    const follow = (second: number) => setPlaying(Math.floor(second));
    return (
        <Page title={title} layout="list">
            <>
                {recommended.length > 0 && (
                    <Section title={t.best}>
                        <Scenes id={id} scenes={recommended} chosen={scene} open={open} />
                    </Section>
                )}
                {others.length > 0 && (
                    <Section title={recommended.length ? t.more : undefined}>
                        <Scenes id={id} scenes={others} chosen={scene} open={open} />
                    </Section>
                )}
            </>
            <>
                <div class="column">
                    {!scene ? (
                        <State kind="empty" text={t.pickScene} />
                    ) : scene.video_url && !clip ? (
                        <Video url={scene.video_url} at={at} playing={(second) => typeof seek === "number" && follow(timeOf(scene) + second - seek)} />
                    ) : (
                        <SceneFromReplay key={scene.scene_id} id={id} scene={scene} clip={clip} follow={follow} />
                    )}
                    {scene && props.accountKey && (
                        <ReminderFromScene key={scene.scene_id} moment={{ gameId: props.gameId, accountKey: props.accountKey, second: timeOf(scene) }} />
                    )}
                    <Course id={id} at={scene && (playing ?? timeOf(scene))} open={(second) => open(sceneAt(scenes, second)!)} />
                </div>
                {scene && props.accountKey && <CoachNotes gameId={props.gameId} accountKey={props.accountKey} start={scene.start} end={scene.end} />}
                <Highlights id={id} manifest={props.manifest} />
                <WholeReplay id={id} />
            </>
        </Page>
    );
};

/** Without a recording, the official timeline still knows where there would have been something to see. */
const FromTimeline = ({ id, at }: { id: string; at?: number }) => {
    const t = useTexts(texts);
    const title = useMatchTitle(id);
    const { value, failure, again } = useSource(matchFacts(id));
    const manifest = value?.postgameSceneManifest as Manifest | undefined;
    if (manifest?.scenes.length) return <Watch key={at} manifest={manifest} gameId={Number(id)} accountKey={value?.accountKey} at={at} />;
    return (
        <Page title={title}>
            {value ? (
                <State kind="empty" text={t.noScenes} />
            ) : failure ? (
                <Failed failure={failure} again={again} errors={t.errors} />
            ) : (
                <State kind="loading" />
            )}
        </Page>
    );
};

export default ({ id = "", at }: PageProps) => {
    const t = useTexts(texts);
    const title = useMatchTitle(id);
    const { value, failure, again } = useSource(playback(id));
    // Facts that were read before the recording was ready know no place in the video: it would play from its beginning.
    const { value: official } = useSource(matchFacts(id), ({ sceneIndexReady, postgameSceneManifest: told }) =>
        sceneIndexReady ? (told as Manifest | undefined) : undefined,
    );
    const second = at === undefined ? undefined : Number(at);
    // Right after a match the recording doesn't know yet who was killed.
    const manifest = official?.scenes.length ? official : value?.postgameSceneManifest;
    if (value && manifest) return <Watch key={second} manifest={manifest} gameId={Number(id)} accountKey={value.accountKey} at={second} />;
    if (value === null) return <FromTimeline id={id} at={second} />;
    return <Page title={title}>{failure ? <Failed failure={failure} again={again} errors={t.errors} /> : <State kind="loading" />}</Page>;
};

import { useState } from "preact/hooks";
import { call } from "../../shared/call";
import { Button, Row, Switch, useSetting } from "../../shared/parts";
import { open } from "../../shared/router";
import { useTexts } from "../../shared/texts";
import { changeVisuals, visuals } from "../../shared/visuals";
import { useSight } from "../../shared/sight";
import * as texts from "./sight_texts";

export const SightSetting = () => {
    const t = useTexts(texts);
    const sight = useSight();
    const { value, failedAt, save } = useSetting(visuals);
    const [restarting, setRestarting] = useState(false);
    if (!value || !sight) return null;
    const restart = () => {
        setRestarting(true);
        // What comes of it is in the row's own words.
        call("ostrel_restart")
            .catch(() => {})
            .finally(() => setRestarting(false));
    };
    return (
        <Row group label={t.label} note={t.sights[sight]} failed={failedAt()}>
            {sight === "broken" && (
                <Button disabled={restarting} do={restart}>
                    {t.restart}
                </Button>
            )}
            {sight === "notInstalled" && <Button do={() => open("/settings/program")}>{t.toUpdates}</Button>}
            <Switch
                label={t.label}
                on={value.ostrelEnabled !== false}
                change={(ostrelEnabled) => save({ ...value, ostrelEnabled }, () => changeVisuals({ ostrelEnabled }))}
            />
        </Row>
    );
};

import { call } from "../../shared/call";
import { Await, Page, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { session } from "../../shared/session";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { Draft } from "./draft";
import { Phone } from "./phone";
import { Voice } from "./voice";
import * as texts from "./texts";
import "./share.css";

/** A service without rooms says so before anybody fills in a form. */
const isOffered = source({ ask: async () => (await call<{ offered: boolean }>("rooms_offered")).offered });

export default () => {
    const t = useTexts(texts);
    const { value: user } = useSource(session);
    if (user === null)
        return (
            <Page title={t.title}>
                <State kind="signed-out" text={t.signedOut} action={{ text: t.signIn, do: () => open("/settings/account") }} />
            </Page>
        );
    return (
        <Page title={t.title}>
            <Await of={isOffered}>
                {(offered) =>
                    offered ? (
                        <div class="rooms">
                            <Phone />
                            <Draft />
                            <Voice />
                        </div>
                    ) : (
                        <State kind="empty" text={t.notOffered} />
                    )
                }
            </Await>
        </Page>
    );
};

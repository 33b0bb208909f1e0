#include "platform/net/connections.hpp"
#include <gmock/gmock.h>

namespace tarnivel {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using enum Connections::Stage;

struct ConnectionsTest : testing::Test {
    Connections all{3, 100};
    std::vector<std::string> ended;

    std::unique_ptr<Connections::Place> enter(const char* name, Connections::Stage stage = talking) {
        return all.enter(stage, [this, name] { ended.emplace_back(name); });
    }
};

TEST_F(ConnectionsTest, TheLongestSilentMakesRoom) {
    const auto a = enter("a"), b = enter("b");
    auto c = enter("c", asking);
    a->heard();
    EXPECT_THAT(ended, IsEmpty());
    const auto d = enter("d");
    EXPECT_THAT(ended, ElementsAre("c")) << "it has only asked yet";
    c.reset();
    auto e = enter("e");
    EXPECT_THAT(ended, ElementsAre("c", "b"));
    e.reset();
    const auto f = enter("f");
    EXPECT_THAT(ended, ElementsAre("c", "b")) << "one has left by itself";
    const auto g = enter("g");
    EXPECT_THAT(ended, ElementsAre("c", "b", "a"));
}

TEST_F(ConnectionsTest, WhoeverHoldsTheMostUnfinishedGoes) {
    const auto a = enter("a"), b = enter("b"), c = enter("c");
    a->holds_unfinished(60);
    b->holds_unfinished(40);
    EXPECT_THAT(ended, IsEmpty());
    c->holds_unfinished(10);
    EXPECT_THAT(ended, ElementsAre("a"));
    a->holds_unfinished(70);
    b->holds_unfinished(0);
    c->holds_unfinished(100);
    EXPECT_THAT(ended, ElementsAre("a")) << "what has been ended or finished doesn't count";
}

}
}

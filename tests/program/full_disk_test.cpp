/*
 * Fills the disk below the program's data folder while it runs, and checks that two pages tell the
 * player why his change could not be stored. A switch is clicked on each page, and a last click
 * after room was made must take the message away.
 */
#include <gtest/gtest.h>
#include "support/program/coached_match.hpp"
#include "support/small_disk.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::test {
namespace {

using FullDiskPages = CoachedMatch;

TEST_F(FullDiskPages, SayWhyNothingCanBeSaved) {
    // Comes before the program, so the folder is in place at its start and, by the order of
    // destruction, outlasts it.
    const SmallDisk disk(profile.data_folder());
    if (!disk.is_there()) GTEST_SKIP() << "this system allows tests no disk of their own";
    StartedProgram program = start(reminder_settings(stored_rule()));
    program.wait_for("main_ready");
    program.evaluate("main", "location.hash = '/reminders'; true");
    const std::string turn = "document.querySelector('.plan-row [role=switch]')";
    program.wait_until("main", "!!" + turn);
    disk.fill();
    program.evaluate("main", turn + ".click(); true");
    program.wait_until("main", "document.body.innerText.includes('The disk is full.')");

    const std::string setting = "document.querySelector('.page [role=switch]')";
    program.evaluate("main", "location.hash = '/settings/coach'; true");
    // The second selector could also find a switch of the former page, so that page's rows must be
    // gone first.
    program.wait_until("main", "!document.querySelector('.plan-row') && !!" + setting);
    program.evaluate("main", setting + ".click(); true");
    program.wait_until("main", "document.body.innerText.includes('The disk is full.')");
    disk.make_room();
    program.evaluate("main", setting + ".click(); true");
    program.wait_until("main", "!document.body.innerText.includes('The disk is full.')");
}

}
}

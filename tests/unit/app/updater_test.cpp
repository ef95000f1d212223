/*
 * Tests an update from the look at the manifest to the replaced program file. The first group runs
 * the whole program against a local server: a manifest leads to an offer, and installing first
 * saves the drawings and then checks the address of the download. The second group skips the
 * network and gives the downloaded bytes straight to the installer, with an old program in a
 * temporary directory. There it checks refusals, leftovers and failing file operations. The last
 * test covers the date that is shown for a release.
 */
#include "app/online/updater.h"

#include <sys/stat.h>

#include "app/drawings/tabs.h"
#include "app/online/installation.h"
#include "files_fixture.h"
#include "local_server.h"
#include "platform/digest.h"
#include "platform/process.h"
#include "platform/web.h"

namespace quv {
namespace {

struct Updating : FilesTest {
    /// Lets the program look for an update. The test server answers with `answer`. Returns the
    /// update that the program then offers, or null.
    static std::shared_ptr<UpdateOffer> look(App& app, const std::string& answer) {
        const LocalServer server(answer);
        // The address comes from the environment, so this variable and the server must both live
        // until the jobs have finished.
        const Variable address("QUVCAD_UPDATE_URL", server.address());
        updater::look_for_update(app);
        finish_jobs(app);
        EXPECT_NE(server.request().find("Cache-Control: no-cache"), std::string::npos);
        return app.dialogs.find<UpdateOffer>();
    }
};

// Build 29 is offered and build 28 is not, so these numbers must move along with the build number
// of the program. A key that occurs twice spoils the manifest, but the "build" inside "other" is
// on another level and doesn't count as a repetition. Numbers in quotes, fractions and negative
// sizes are refused too.
TEST_F(Updating, OffersOnlyWhatIsNewerAndWellDescribed) {
    const struct {
        std::string_view status, manifest;
        bool offered;
    } cases[]{
        {"200 OK", R"({"build": 29, "url": "u", "other": {"build": [1]}})", true},
        {"200 OK", R"([29, "2027.1", "notes", "u"])", true},
        {"200 OK", R"({"build": 28, "url": "u"})", false},
        {"200 OK", R"({"build": "29", "url": "u"})", false},
        {"200 OK", R"({"build": 29.5, "url": "u"})", false},
        {"200 OK", R"({"build": 29})", false},
        {"200 OK", R"({"build": 29, "url": "u", "url": "v"})", false},
        {"200 OK", R"({"build": 29, "url": "u", "size": -1})", false},
        {"200 OK", R"({"build": 29, "url": "u"} x)", false},
        {"200 OK", "", false},
        {"404 Not Found", R"({"build": 29, "url": "u"})", false},
    };
    for (const auto& [status, manifest, offered] : cases) {
        Typing t;
        const std::size_t said = t.app.log.size();
        EXPECT_EQ(look(t.app, LocalServer::with_status(status, manifest)) != nullptr, offered)
            << status << manifest;
        // Whatever the server answers, looking for an update adds no message to the log.
        EXPECT_EQ(t.app.log.size(), said);
    }
}

TEST_F(Updating, ReadsNoMoreThanAManifestCanHave) {
    Typing t;
    // JSON allows spaces before a value, so only a limit on the size can refuse this text: the
    // manifest stands behind 3 MiB of spaces.
    const std::string endless(3 << 20, ' ');
    EXPECT_FALSE(look(t.app, LocalServer::with_status("200 OK", endless + R"([29,"","","u"])")));
}

TEST_F(Updating, SavesAllDrawingsThenTakesProgramsOnlyFromItsServer) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    t.app.drawing().path = root / "one.quvcad";
    tabs::open_new(t.app);
    t.type({"L", "0,0", "10,0", ""});  // a drawing without a file, so saving it must ask for a name
    const auto offer = look(
        t.app, LocalServer::with_status("200 OK", R"({"build": 29, "url": "http://127.0.0.1/x"})"));
    ASSERT_TRUE(offer);

    // The first drawing has a file and is saved. The second has none, so the update stops there,
    // makes that drawing the current one (index 1) and says why in the offer.
    updater::install(t.app);
    finish_jobs(t.app);
    EXPECT_EQ(objects_in(root / "one.quvcad"), 1u);
    EXPECT_EQ(t.app.current, 1u);
    EXPECT_EQ(offer->message, "Save all open drawings before updating.");

    t.app.drawing().path = root / "two.quvcad";
    // Now both drawings have files, so the installation gets as far as the address, which is not
    // on the server for updates.
    updater::install(t.app);
    finish_jobs(t.app);
    EXPECT_EQ(objects_in(root / "two.quvcad"), 1u);
    EXPECT_EQ(offer->message,
              "The update did not download: Updates only come from quvcad.example.");
    // After a refusal the offer is no longer busy and the program keeps running.
    EXPECT_FALSE(offer->installing);
    EXPECT_FALSE(t.app.ended);
}

TEST_F(Updating, ComesOnlyFromTheServerItself) {
    // Each address breaks the rule in one way: a longer host name, another port, capitals in the
    // scheme, a host that only follows the "@", no encryption, and a local file.
    for (const std::string_view address :
         {"https://quvcad.example.org/x", "https://quvcad.example:444/x",
          "HTTPS://quvcad.example/x", "https://quvcad.example@127.0.0.1/x",
          "http://quvcad.example/x", "file:///bin/true"}) {
        const auto installed = updater::download_and_install({.url = std::string(address)});
        ASSERT_FALSE(installed);
        EXPECT_EQ(installed.reason(), "Updates only come from quvcad.example.") << address;
    }
}

TEST_F(Updating, GivesUpAServerThatHasFallenSilent) {
    const LocalServer server("");
    platform::ManualClock clock;
    std::atomic<bool> answered = false;
    std::thread time_passes([&] {
        while (!answered) {
            // Each step moves the clock by 31 seconds, just over the 30 seconds of silence that
            // are allowed. The limit of 600 seconds for the whole request would take 20 steps, so
            // the message shows which limit ended it. The steps repeat because the request may
            // begin to wait only after the first one.
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            clock.advance(platform::Seconds(31));
        }
    });
    const auto answer = platform::ask_web({.address = server.address(), .seconds = 600});
    // The thread loops until it sees this flag, so `join` would wait forever if it came first.
    answered = true;
    time_passes.join();
    EXPECT_EQ(answer.reason(), "the server has not responded for 30 seconds");
}

// Holds an old program, a download and an update that describes this download correctly. The
// checksum is in capitals although `sha256` gives small letters, so a successful installation also
// shows that case doesn't matter.
struct Installing : FilesTest {
    Installing() {
        write(program, "the old program");
        ::chmod(program.c_str(), 0750);
        update.size = download.size();
        update.sha256 = ascii_upper(platform::sha256(download));
    }
    // Returns an empty text after success, otherwise the reason for the failure.
    std::string install() const {
        const Outcome installed = updater::install_program(update, download, program);
        return installed ? "" : installed.reason();
    }

    fs::path program = root / "quvcad";
    // These are 4 + 99,996 = 100,000 bytes. With one byte less, the download no longer counts as a
    // program, so the cases below depend on this exact length.
    std::string download = "\177ELF" + std::string(99'996, 'x');
    Update update;
};

TEST_F(Installing, TakesOnlyTheProgramThatWasAnnounced) {
    EXPECT_EQ(platform::sha256("abc"),
              "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    const Update right = update;
    const std::string whole = download;
    constexpr std::string_view no_program = "The download was not a valid program.",
                               incomplete =
                                   "The update manifest or download is incomplete. Please "
                                   "download the current installer from the website.";
    const struct {
        std::function<void()> spoil;
        std::string_view answer;
    } cases[]{
        {[&] { download.pop_back(); }, no_program},
        {[&] { download[0] = '#'; }, no_program},
        {[&] { download += 'x'; }, incomplete},
        {[&] { update.size = 0; }, incomplete},
        {[&] { update.sha256.pop_back(); }, incomplete},
        {[&] { download.back() = 'y'; },
         "The update checksum did not match. Your installed copy has not been changed."},
    };
    // The cases change the members of the fixture, so both are restored before each one. The last
    // case keeps the size and the first bytes, which leaves only the checksum to notice the
    // change.
    for (const auto& [spoil, answer] : cases) {
        update = right;
        download = whole;
        spoil();
        EXPECT_EQ(install(), answer);
        EXPECT_EQ(content(program), "the old program");
    }
}

TEST_F(Installing, KnowsWhatIsInstalledAndTidiesUp) {
    EXPECT_FALSE(updater::is_installed(update, program));
    EXPECT_EQ(install(), "");
    EXPECT_TRUE(updater::is_installed(update, program));
    // Names of temporary files contain the number of the process that writes them. No process on
    // Linux gets a number as high as 999999999, so that file is a leftover, while the other
    // belongs to this running process and must stay.
    const fs::path killed = root / ".quvcad.999999999-0.tmp",
                   running = root / message(".quvcad.{}-0.tmp", platform::process_id());
    for (const fs::path& file : {killed, running, root / "quvcad.txt"}) write(file, "half of it");
    updater::remove_leftovers(program);
    EXPECT_FALSE(fs::exists(killed));
    EXPECT_FALSE(fs::exists(root / "quvcad.old"));
    EXPECT_TRUE(fs::exists(running));
    // The program, the file of the running process and "quvcad.txt" remain.
    EXPECT_EQ(std::distance(fs::directory_iterator(root), {}), 3);
}

TEST_F(Installing, ReplacesThePreviousProgramToWhichSomebodyWentBack) {
    // The replaced program is otherwise kept as "quvcad.old". Here the program to be replaced has
    // that name itself, and the new content must still end up in it.
    fs::rename(program, root / "quvcad.old");
    program = root / "quvcad.old";
    EXPECT_EQ(install(), "");
    EXPECT_EQ(content(program), download);
}

TEST_F(Installing, LeavesAWholeProgramWhateverFails) {
    int failures = 0;
    // Lets the first file operation fail, then the second, and so on. The program must afterwards
    // be entirely new, or entirely old with a reason given.
    for (int operation = 1; operation <= 12; ++operation) {
        write(program, "the old program");
        platform::fail_file_operation(operation);
        const std::string why = install();
        // Switched off before the test reads files itself.
        platform::fail_file_operation(0);
        const std::string now = content(program);
        EXPECT_TRUE(now == download || (!why.empty() && now == "the old program")) << operation;
        struct stat info {};
        ASSERT_EQ(::stat(program.c_str(), &info), 0);
        EXPECT_EQ(info.st_mode & 0777, 0750u) << operation;
        failures += !why.empty();
    }
    // Without this, the test would also pass if no operation had failed at all.
    EXPECT_GE(failures, 4);
    EXPECT_EQ(content(root / "quvcad.old"), "the old program");
    EXPECT_EQ(std::distance(fs::directory_iterator(root), {}), 2);  // nothing else is left
}

TEST(ReleaseDate, IsShownWhenItIsOne) {
    // Spaces around the date and a time after it are ignored. The month may have a single digit,
    // but the day needs two. Anything else gives an empty text.
    const std::pair<std::string_view, std::string_view> cases[]{
        {"2026-03-05", "March 5, 2026"},
        {" 2026-3-05T10:00:00Z ", "March 5, 2026"},
        {"2026-3-5", ""},
        {"2026-13-01", ""},
        {"2026-00-10", ""},
        {"March 5", ""},
    };
    for (const auto& [given, shown] : cases) {
        EXPECT_EQ(updater::format_release_date(given), shown) << given;
    }
}

}  // namespace
}  // namespace quv

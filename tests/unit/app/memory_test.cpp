#include "platform/memory.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <semaphore>
#include <thread>

#include "app/drawings/closing.h"
#include "app/drawings/steps.h"
#include "app/layers/layer_manager.h"
#include "base/json.h"
#include "base/tasks.h"
#include "formats/dxf/dxf.h"
#include "typing.h"

namespace quv {
namespace {

struct FreeMemory {
    explicit FreeMemory(std::size_t bytes) { platform::pretend_free_memory(bytes); }
    ~FreeMemory() { platform::pretend_free_memory({}); }
};
struct NoMemoryIsFree : FreeMemory {
    NoMemoryIsFree() : FreeMemory(0) {}
};

/// Allocates 64 MB and frees them. Calls `operator new` directly, since a compiler may remove a
/// list that is never read.
void take_much() { ::operator delete(::operator new(64 << 20)); }

/// Each of these actions asks for too much memory. It must end with a message and leave the drawing
/// as it was.
TEST(Memory, EndsWhatItCannotHold) {
    Typing t;
    t.type({"STRESS", "40000", "L", "0,0", "10,0", ""});
    const std::size_t objects = t.doc().entities.live_count();
    const BBox first = t.app.space().scene.bounds(0);
    const auto all = t.doc().indices_matching([](const Entity&) { return true; });
    const std::function<void()> requests[] = {
        [&] {
            t.type({"STRESS", "50000000"});
        },
        [&] {
            t.app.start("COPY", {all, P{0, 0}, P{1, 0}});
        },
        // An edit that needs much memory after it has already changed something.
        [&] {
            const bool made = t.app.edit("Test", [](EditContext& edit) {
                edit.erase_entity(0);
                edit.add_new_entity(Line{{0, 0}, {1, 1}});
                take_much();
            });
            EXPECT_FALSE(made);
        },
    };
    for (const auto& request : requests) {
        {
            const NoMemoryIsFree now;
            request();
        }
        EXPECT_EQ(t.last_line(), platform::not_enough_memory);
        EXPECT_FALSE(t.app.active);
        EXPECT_EQ(t.doc().entities.live_count(), objects);
        EXPECT_EQ(t.app.space().scene.bounds(0), first);
        EXPECT_EQ(t.app.drawing().steps.undo.size(), 2u);
    }
}

/// If an edit needs more memory than is free, the program drops the oldest undo steps to make room.
/// If even that is not enough, it drops no step, and refuses the edit.
TEST(Memory, IsMadeFreeByTheOldestSteps) {
    Typing t;
    t.type({"STRESS", "200000"});
    const Picks all = t.doc().indices_matching([](const Entity&) { return true; });
    const auto move = [&] { t.app.start("MOVE", {all, P{0, 0}, P{1, 0}}); };
    for (int i = 0; i < 10; ++i) move();
    std::deque<UndoRecord>& steps = t.app.drawing().steps.undo;
    ASSERT_EQ(steps.size(), 11u);
    const std::size_t each = steps.back().bytes_before;
    ASSERT_GT(each, 16u << 20);
    {
        // The program keeps up to 128 MB in reserve. The remaining memory is half of what the edit
        // needs.
        const FreeMemory now((128 << 20) + each / 2);
        const BBox before = t.app.space().scene.extents();
        move();
        EXPECT_EQ(t.app.space().scene.extents().min.x, before.min.x + 1);
    }
    EXPECT_LT(steps.size(), 12u);
    // About five steps are left. The number varies, because each thread that helps with the edit
    // needs some memory.
    EXPECT_GT(steps.size(), 3u) << "not simply all";
    EXPECT_TRUE(t.last_line().ends_with("cannot be undone anymore because memory ran low."));
    const std::size_t left = steps.size();
    {
        const FreeMemory now(128 << 20);
        t.type({"STRESS", "5000000"});
    }
    EXPECT_EQ(t.last_line(), platform::not_enough_memory);
    EXPECT_EQ(steps.size(), left);
}

/// The layer manager lets the user name the layer that was just added. If adding fails, no other
/// layer may get this name.
TEST(Memory, NamesNoOtherLayerThanTheNewOne) {
    Typing t;
    const auto name_new_layer = [&] {
        t.app.layers->renamed.reset();
        layer_manager::add_layer(t.app, false);
        return t.app.layers->renamed;
    };
    t.app.edit_drawing("Test", [](EditContext& edit) {
        std::vector<Layer>& layers = edit.layers_mut();
        while (layers.size() < 400'000) layers.emplace_back().name = std::to_string(layers.size());
    });
    {
        const NoMemoryIsFree now;
        EXPECT_EQ(name_new_layer(), std::nullopt);
    }
    EXPECT_EQ(t.doc().layers.size(), 400'000u);
    EXPECT_EQ(name_new_layer(), 400'000u);
}

TEST(Memory, LeavesSmallEditsAloneWhenItIsShort) {
    Typing t;
    t.type({"L", "0,0", "10,0", ""});
    const NoMemoryIsFree now;
    for (int i = 0; i < 50; ++i) {
        const Document saved = t.doc();  // shares all pages, so the edit must copy one (512 KB)
        const bool made = t.app.edit("Test", [i](EditContext& edit) {
            edit.set_geom(0, Line{{0, 0}, {1, 1.0 * i}});
        });
        ASSERT_TRUE(made) << i;
    }
}

TEST(Memory, KeepsAPartOfTheMachineFromLargeWorkOnly) {
    constexpr std::size_t free = 500 << 20;
    if (platform::whole_memory() / 16 <= free) GTEST_SKIP() << "That part is small here.";
    Typing t;
    t.type({"STRESS", "40000"});
    const auto all = t.doc().indices_matching([](const Entity&) { return true; });
    const FreeMemory now(free);
    t.app.start("COPY", {all, P{0, 0}, P{1, 0}});
    EXPECT_EQ(t.doc().entities.live_count(), 80'000u);
    const auto take = [&](int times) {
        return t.app.edit("Test", [times](EditContext&) {
            for (int i = 0; i < times; ++i) take_much();
        });
    };
    EXPECT_TRUE(take(2));
    EXPECT_FALSE(take(20)) << "more than some hundred megabytes";
}

/// If there is too little memory to save a block, the block editor stays open, and nothing that was
/// drawn there is lost.
TEST(Memory, KeepsABlockThatItCannotSave) {
    Typing t;
    t.type({"STRESS", "100000", "B", "Plan", "0,0", "ALL", "BEDIT", "Plan", "L", "0,0", "9,9", ""});
    const std::size_t objects = t.doc().entities.live_count();
    const std::function<void()> ways_out[] = {
        [&] {
            t.type({"BCLOSE", "Save"});
        },
        [&] {
            closing::request(t.app);
            closing::answer(t.app, SaveChangesChoice::Save);
        },
    };
    for (const auto& leave : ways_out) {
        {
            const NoMemoryIsFree now;
            leave();
        }
        EXPECT_EQ(t.last_line(), platform::not_enough_memory);
        ASSERT_TRUE(t.app.drawing().block);
        EXPECT_EQ(t.doc().entities.live_count(), objects);
    }
    t.type({"BCLOSE", "Save"});
    EXPECT_EQ(t.doc().blocks.find("Plan")->entities.size(), objects);
}

/// If memory runs out while a file is written, an exception ends the writing, and its job turns the
/// exception into a message. While the exception leaves the writer, no destructor may write the end
/// of a section or record: it could run out of memory as well, which would end the program. Whether
/// this happens depends on where exactly memory runs out, and on the length of a name. So the test
/// tries many sizes.
TEST(Memory, EndsAFileThatItCannotHold) {
    const Entity line = Entity().with_geom(Line{{0, 0}, {1. / 3, 2. / 3}});
    const Shared<Block> plan(Block{std::vector<Entity>(400'000, line)});
    const auto is_written = [&](std::string name, std::size_t megabytes) {
        Document document;
        document.blocks.put(std::move(name), plan);
        const FreeMemory now(megabytes << 20);
        const platform::MemoryLimit limit(platform::MemoryLimit::For::Saving);
        try {
            io_dxf::write_dxf_r12(document, [](std::string_view) {});
            return true;
        } catch (const std::bad_alloc&) {
            return false;
        }
    };
    EXPECT_FALSE(is_written("Plan", 0));
    for (std::size_t megabytes = 30; megabytes < 150; megabytes += 12) {
        for (const char* name : {"P", "Pl", "Pla"}) is_written(name, megabytes);
    }
    EXPECT_TRUE(is_written("Plan", 1000));
}

TEST(Memory, EndsAJobWithItsReason) {
    App app;
    std::string reason;
    const NoMemoryIsFree now;
    app.jobs.start<Outcome>(
        {.label = "Test"},
        []() -> Outcome {
            take_much();
            return Done{};
        },
        [&](App&, std::optional<Outcome> outcome) {
            reason = outcome && !*outcome ? outcome->reason() : "none";
        });
    while (!app.jobs.take_results(app)) std::this_thread::yield();
    EXPECT_EQ(reason, platform::not_enough_memory);
}

/// A thread that saves a drawing works under a memory limit. This limit must not apply to other
/// threads, so that UNDO, and cleaning up after a refused edit, can't fail.
TEST(Memory, HoldsOnlyThoseWhoHelpToTheLimitOfAWork) {
    const auto work = [] { tasks::for_each_index(16, [](std::size_t) { take_much(); }); };
    const NoMemoryIsFree now;
    std::binary_semaphore begun{0}, goes_on{0};
    std::thread saving([&] {
        const platform::MemoryLimit limit(platform::MemoryLimit::For::Saving);
        begun.release();
        goes_on.acquire();
        EXPECT_THROW(work(), std::bad_alloc);
    });
    begun.acquire();
    EXPECT_NO_THROW(work());
    goes_on.release();
    saving.join();
}

#ifndef QUVCAD_SANITIZE  // the sanitizers reserve more address space than this limit allows
TEST(Memory, KnowsTheLimitOfTheProgram) {
    ASSERT_GT(platform::whole_memory(), 0u);
    constexpr rlim_t most = rlim_t{2} << 30;
    rlimit before{};
    ASSERT_EQ(::getrlimit(RLIMIT_AS, &before), 0);
    const rlimit narrow{most, before.rlim_max};
    ASSERT_EQ(::setrlimit(RLIMIT_AS, &narrow), 0);
    const std::size_t free = platform::free_memory();
    ASSERT_EQ(::setrlimit(RLIMIT_AS, &before), 0);
    EXPECT_LE(free, most);
}
#endif

}  // namespace
}  // namespace quv

#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>

#include "commands/command.h"

namespace quv {

/// Runs `work` on another thread. The command waits for the result as it would wait for a click:
///
///     auto read = [file] { return platform::read_file(file); };
///     const Result<std::string> bytes = co_await in_background("Reading file", read);
///
/// `work` owns all data that it uses, because the user may cancel the command in the meantime.
template <class Work>
Talk<std::invoke_result_t<Work&>> in_background(const char* label, Work& work) {
    const auto result = std::make_shared<std::optional<std::invoke_result_t<Work&>>>();
    Prompt wait = ask::background(label, [work, result] { *result = work(); });
    co_await wait;
    co_return std::move(**result);
}

/// Runs `work` directly if it processes at most 50,000 objects, and otherwise in the background.
template <class Work>
Talk<std::invoke_result_t<Work&>> in_background_if_many(const char* label, std::size_t objects,
                                                        Work& work) {
    constexpr std::size_t at_once = 50'000;
    if (objects <= at_once) co_return work();
    auto result = co_await in_background(label, work);
    co_return result;
}

}  // namespace quv

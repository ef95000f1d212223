#include "platform/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>

#include "base/text.h"
#include "base/thread.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/system_call.h"

namespace quv::platform {
namespace {

/// The signal settings and the open files with which a new process begins.
class SpawnOptions {
  public:
    SpawnOptions() {
        ::posix_spawn_file_actions_init(&actions);
        ::posix_spawnattr_init(&attributes);
        // This program blocks some signals. The new program must not inherit that, or these signals
        // could not end it.
        sigset_t none;
        ::sigemptyset(&none);
        ::posix_spawnattr_setsigmask(&attributes, &none);
        // This program ignores some signals. The new program must not inherit that, so every signal
        // gets its default effect.
        sigset_t all;
        ::sigfillset(&all);
        ::posix_spawnattr_setsigdefault(&attributes, &all);
        set_flags(0);
    }
    void set_flags(int more) {
        ::posix_spawnattr_setflags(
            &attributes, static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | more));
    }
    ~SpawnOptions() {
        ::posix_spawn_file_actions_destroy(&actions);
        ::posix_spawnattr_destroy(&attributes);
    }
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

/// Starts a program. Returns its process id, or the reason why it did not start.
Result<pid_t> spawn(const std::vector<std::string>& arguments, const SpawnOptions& options) {
    if (arguments.empty()) return system_failure(EINVAL);
    std::vector<char*> list;
    for (const std::string& argument : arguments)
        list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);
    pid_t child = 0;
    const int error = ::posix_spawnp(&child, list[0], &options.actions, &options.attributes,
                                     list.data(), environ);
    if (error != 0) return system_failure(error);
    return child;
}

int wait_for(pid_t child) {
    int status = 0;
    while (::waitpid(child, &status, 0) == -1 && errno == EINTR) {
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

}  // namespace

int process_id() { return ::getpid(); }

std::string own_program() {
    // This path is read only once, since an update renames the file of the running program.
    static const std::string program = [] {
        std::error_code error;
        const fs::path running = fs::read_symlink(running_program, error);
        return error ? "quvcad" : running.string();
    }();
    return program;
}

bool is_program(std::string_view content) { return content.starts_with("\177ELF"); }

void limit_own_process([[maybe_unused]] std::size_t bytes, unsigned seconds) {
    const auto limit = [](auto resource, rlim_t most) {
        const rlimit both{most, most};
        ::setrlimit(resource, &both);
    };
#ifndef QUVCAD_SANITIZE  // with sanitizers, address space isn't limited: they need terabytes
    limit(RLIMIT_AS, bytes);
#endif
    limit(RLIMIT_CPU, seconds);
    limit(RLIMIT_CORE, 0);
}

bool has_program(std::string_view name) {
    const std::string folders = environment("PATH").value_or("");
    return std::ranges::any_of(split(folders, ':'), [&](std::string_view folder) {
        return ::access((fs::path(folder) / name).c_str(), X_OK) == 0;
    });
}

Result<Finished> run_program(const std::vector<std::string>& arguments,
                             const std::stop_token& stop) {
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) == -1) return system_failure();
    const Descriptor output(ends[0]);
    Descriptor input(ends[1]);

    SpawnOptions options;
    ::posix_spawn_file_actions_adddup2(&options.actions, input.get(), STDOUT_FILENO);
    const Result<pid_t> child = spawn(arguments, options);
    if (!child) return Failure{child.reason()};
    input = Descriptor();
    const auto end = [child = *child] { ::kill(child, SIGKILL); };
    std::optional<std::stop_callback<decltype(end)>> end_it(std::in_place, stop, end);

    Finished finished;
    char piece[4096];
    for (;;) {
        const ssize_t got = ::read(output.get(), piece, sizeof piece);
        if (got == -1 && errno == EINTR) continue;
        if (got <= 0) break;
        finished.output.append(piece, static_cast<std::size_t>(got));
    }
    // Waits for the program's end, but doesn't read its exit status, which `wait_for` does below.
    // Until the status is read, no other process can get the same process id. So `end_it` can't
    // kill another process.
    siginfo_t ended;
    while (::waitid(P_PID, static_cast<id_t>(*child), &ended, WEXITED | WNOWAIT) == -1 &&
           errno == EINTR) {
    }
    end_it.reset();
    finished.status = wait_for(*child);
    return finished;
}

Outcome start_program(const std::vector<std::string>& arguments) {
    SpawnOptions options;
    // The new program gets a session of its own. So it can outlive this program, and Ctrl+C in our
    // terminal doesn't end it.
    options.set_flags(POSIX_SPAWN_SETSID);
    const Result<pid_t> child = spawn(arguments, options);
    if (!child) return Failure{child.reason()};
    // The thread reads the exit status when the program ends. Otherwise the ended program would
    // stay in the system's process list until this program ends.
    (void)start_detached_thread([child = *child] { wait_for(child); });
    return Done{};
}

Outcome open_in_browser(const std::string& address) { return start_program({"xdg-open", address}); }

void when_asked_to_end(std::function<void()> end) {
    sigset_t signals;
    ::sigemptyset(&signals);
    for (const int signal : {SIGTERM, SIGHUP, SIGINT, SIGQUIT}) ::sigaddset(&signals, signal);
    ::pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    const bool listens = start_detached_thread([signals, end = std::move(end)] {
        // Several signals within ten seconds are one request: a closing terminal, a logout and a
        // held Ctrl+C send more than one.
        constexpr Seconds one_request(10);
        int signal = 0;
        ::sigwait(&signals, &signal);
        const Instant asked = now();
        end();
        do {
            ::sigwait(&signals, &signal);
        } while (now() - asked < one_request);
        std::abort();
    });
    if (!listens) ::pthread_sigmask(SIG_UNBLOCK, &signals, nullptr);
}

std::optional<std::string> environment(const std::string& name) {
    const char* value = std::getenv(name.c_str());
    return value ? std::optional<std::string>(value) : std::nullopt;
}

}  // namespace quv::platform

/*
 * Gives each calling thread an alternate signal stack, so that a handler set up to use it can
 * still run when the ordinary stack is full.
 */
#include "base/thread.h"

#include <signal.h>
#include <sys/mman.h>

namespace quv {
namespace {

class SecondStack {
  public:
    SecondStack() {
        void* pages = ::mmap(nullptr, size, PROT_READ | PROT_WRITE,
                             MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (pages == MAP_FAILED) return;
        pages_ = pages;
        const stack_t stack{.ss_sp = pages, .ss_flags = 0, .ss_size = size};
        ::sigaltstack(&stack, &before_);
    }
    SecondStack(const SecondStack&) = delete;
    ~SecondStack() {
        // Without pages, the earlier stack was never replaced. Otherwise it must be restored
        // before the pages are unmapped.
        if (!pages_) return;
        ::sigaltstack(&before_, nullptr);
        ::munmap(pages_, size);
    }

  private:
    static constexpr std::size_t size = 8 << 20;  // bytes, the usual size of an ordinary stack
    void* pages_ = nullptr;
    stack_t before_{};
};

}  // namespace

void have_second_stack() { thread_local const SecondStack stack; }

}  // namespace quv

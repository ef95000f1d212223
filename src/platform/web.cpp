/*
 * Runs web requests with libcurl and blocks the caller until the answer is there or the request
 * has failed. A `Transfer` sets the options in its constructor, and its `run` then drives the
 * library in short steps. During these steps the library hands the content to `take`, which leaves
 * flags that `run` judges at the end. `all_ended` is shared by the requests and stops them.
 */
#include "platform/web.h"

#include <curl/curl.h>

#include <algorithm>
#include <atomic>
#include <new>

#include "platform/clock.h"

namespace quv::platform {
namespace {

std::atomic<bool> all_ended = false;

/// One request, with all data that the library needs while the request runs.
class Transfer {
  public:
    explicit Transfer(const WebRequest& request);
    ~Transfer() {
        // The order matters: the request must leave `line_` before it is deleted, and the header
        // list must last as long as the request that points to it.
        curl_multi_remove_handle(line_, request_);
        curl_easy_cleanup(request_);
        curl_multi_cleanup(line_);
        curl_slist_free_all(headers_);
    }
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    Result<WebAnswer> run();

  private:
    /// The library calls this with each piece of the answer. If the result is less than `size`, the
    /// library ends the request.
    static std::size_t take(char* data, std::size_t, std::size_t size, void* transfer) {
        return static_cast<Transfer*>(transfer)->take(data, size);
    }
    std::size_t take(const char* data, std::size_t size) {
        // This can't wrap around, since no more than the remaining space is ever appended. With a
        // limit of 1000 bytes and 900 stored, a piece of 300 gives 100 taken. That is less than
        // `size`, so the library stops, and `is_full_` tells `run` that this is no failure.
        const std::size_t taken = std::min(size, most_bytes_ - answer_.content.size());
        last_news_ = now();
        // An exception must not pass through the library's C code, so `run` throws it again later.
        try {
            answer_.content.append(data, taken);
        } catch (const std::bad_alloc&) {
            no_memory_ = true;
            return 0;
        }
        is_full_ = taken < size;
        return taken;
    }

    CURL* request_ = curl_easy_init();
    CURLM* line_ = curl_multi_init();
    curl_slist* headers_ = nullptr;
    char error_[CURL_ERROR_SIZE] = "";
    std::size_t most_bytes_;
    WebAnswer answer_;
    bool is_full_ = false, no_memory_ = false;
    Instant last_news_ = now();
};

Transfer::Transfer(const WebRequest& request) : most_bytes_(request.most_bytes) {
    const auto set = [&](CURLoption option, auto value) {
        curl_easy_setopt(request_, option, value);
    };
    const bool is_safe = request.address.starts_with("https:");
    set(CURLOPT_URL, request.address.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, is_safe ? "https" : "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, 10L);
    set(CURLOPT_POSTREDIR, CURL_REDIR_POST_301 | CURL_REDIR_POST_302);  // keeps the POST content
    set(CURLOPT_TIMEOUT, static_cast<long>(request.seconds));
    set(CURLOPT_NOSIGNAL, 1L);    // signals could reach other threads
    set(CURLOPT_QUICK_EXIT, 1L);  // doesn't wait for a name server that gives no answer
    set(CURLOPT_ERRORBUFFER, static_cast<char*>(error_));
    set(CURLOPT_WRITEFUNCTION, static_cast<curl_write_callback>(&Transfer::take));
    set(CURLOPT_WRITEDATA, static_cast<void*>(this));
    for (const std::string& header : request.headers) {
        headers_ = curl_slist_append(headers_, header.c_str());
    }
    set(CURLOPT_HTTPHEADER, headers_);
    // The size comes first because the library copies that many bytes. Without it, the copy would
    // end at the first zero byte.
    if (!request.sent) return;
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.sent->size()));
    set(CURLOPT_COPYPOSTFIELDS, request.sent->c_str());
}

Result<WebAnswer> Transfer::run() {
    constexpr int milliseconds = 100;  // between two checks whether the program ends
    // This matters for requests that may take more than 30 seconds; `CURLOPT_TIMEOUT` ends shorter
    // ones first.
    constexpr Seconds longest_silence{30};
    curl_multi_add_handle(line_, request_);
    for (int running = 1; running > 0 && !all_ended;) {
        if (curl_multi_perform(line_, &running) != CURLM_OK) break;
        if (running > 0) curl_multi_poll(line_, nullptr, 0, milliseconds, nullptr);
        if (now() - last_news_ > longest_silence) {
            return Failure{"the server has not responded for 30 seconds"};
        }
    }
    int left = 0;
    const CURLMsg* const end = curl_multi_info_read(line_, &left);
    if (no_memory_) throw std::bad_alloc();
    // No message means that the loop ended before the request did.
    if (!end) return Failure{"the request was interrupted"};
    const CURLcode result = end->data.result;
    if (result != CURLE_OK && !is_full_) {
        return Failure{error_[0] != '\0' ? error_ : curl_easy_strerror(result)};
    }
    long status = 0;
    const char* address = nullptr;
    curl_easy_getinfo(request_, CURLINFO_RESPONSE_CODE, &status);
    curl_easy_getinfo(request_, CURLINFO_EFFECTIVE_URL, &address);
    answer_.status = static_cast<int>(status);
    if (address) answer_.address = address;
    return std::move(answer_);
}

}  // namespace

Result<WebAnswer> ask_web(const WebRequest& request) {
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    if (ready != CURLE_OK) return Failure{curl_easy_strerror(ready)};
    return Transfer(request).run();
}

// A waiting `run` sees the flag after about 100 ms of polling at the latest. Later requests skip
// the loop and fail as interrupted.
void end_web_requests() { all_ended = true; }

}  // namespace quv::platform

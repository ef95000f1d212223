#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"

// Requests to web servers.
namespace quv::platform {

struct WebRequest {
    std::string address;
    std::vector<std::string> headers = {};  // "Cache-Control: no-cache"
    std::optional<std::string> sent = {};   // the content of a POST; without one it is a GET
    int seconds = 10;                       // for all of it
    std::size_t most_bytes = 1 << 20;       // of the answer; the rest is not read
};
struct WebAnswer {
    int status = 0;
    std::string content;
    std::string address;  // from which it came, after redirects
};

/// Waits for the answer, whatever its status; fails when there is none, or when nothing has
/// come for half a minute. What begins with https stays there: servers are verified, and no
/// redirect leads out of it.
Result<WebAnswer> ask_web(const WebRequest& request);

/// The program ends: requests, also those that wait, fail from now on.
void end_web_requests();

}  // namespace quv::platform

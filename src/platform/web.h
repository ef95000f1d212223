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
    std::vector<std::string> headers = {};  // such as "Cache-Control: no-cache"
    std::optional<std::string> sent = {};   // if set, the request is a POST with this content
    int seconds = 10;                       // the longest time for the whole request
    std::size_t most_bytes = 1 << 20;       // how much of the answer is read at most
};
struct WebAnswer {
    int status = 0;
    std::string content;
    std::string address;  // where the answer came from, after redirects
};

/// Sends a request and waits for the answer, whatever its status. Fails if there is no answer, or
/// if nothing arrives for half a minute. An address with "https" is safe: the server's certificate
/// is checked, and redirects to "http" are refused.
Result<WebAnswer> ask_web(const WebRequest& request);

/// Makes all requests fail from now on, also those that are waiting. To be called when the program
/// ends.
void end_web_requests();

}  // namespace quv::platform

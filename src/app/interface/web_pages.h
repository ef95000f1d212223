#pragma once

#include <string>
#include <string_view>

namespace quv {

class App;

/// The product's web server. A build may name another one.
#ifndef QUVCAD_WEB_HOST
#define QUVCAD_WEB_HOST "quvcad.example"
#endif
inline constexpr std::string_view web_host = QUVCAD_WEB_HOST;

/// Shows an address in the user's browser, and says so.
void open_url(App& app, const std::string& address);

}  // namespace quv

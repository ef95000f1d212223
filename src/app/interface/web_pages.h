#pragma once

#include <string>
#include <string_view>

namespace quv {

class App;

/// The web server of quvCAD. A build can define another one.
#ifndef QUVCAD_WEB_HOST
#define QUVCAD_WEB_HOST "quvcad.example"
#endif
inline constexpr std::string_view web_host = QUVCAD_WEB_HOST;

/// Opens a web page in the user's browser, and logs whether that worked.
void open_url(App& app, const std::string& address);

}  // namespace quv

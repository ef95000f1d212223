#include "app/interface/web_pages.h"

#include "app/app.h"
#include "base/text.h"
#include "platform/process.h"

namespace quv {

void open_url(App& app, const std::string& address) {
    const Outcome opened = platform::open_in_browser(address);
    opened ? app.say(message("Opened {} in your browser.", address))
           : app.say(Failure{message("Could not open {}: {}", address, opened.reason())});
}

}  // namespace quv

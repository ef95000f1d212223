#include <algorithm>

#include "app/drawings/closing.h"
#include "ui/frame/frame.h"

namespace quv::ui {

void answer_close_request(Frame& frame) {
    const auto take = [&]<class Request>(Request) {
        return std::erase_if(frame.events, [](const platform::Event& event) {
                   return std::holds_alternative<Request>(event);
               }) > 0;
    };
    if (take(platform::CloseRequest())) closing::request(frame.app);
    if (take(platform::EndRequest())) closing::end_at_once(frame.app);
}

}  // namespace quv::ui

#include <algorithm>

#include "ui/frame/frame.h"

namespace quv::ui {

void answer_close_request(Frame& frame) {
    const auto take = [&]<class Request>(Request) {
        return std::erase_if(frame.events, [](const platform::Event& event) {
                   return std::holds_alternative<Request>(event);
               }) > 0;
    };
    if (take(platform::CloseRequest())) frame.app.request_close();
    if (take(platform::EndRequest())) frame.app.end_at_once();
}

}  // namespace quv::ui

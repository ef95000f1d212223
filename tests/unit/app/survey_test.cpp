/*
 * Checks both ends of sending a survey: the JSON that is built from the answers, and the sentence
 * that the user gets for the reply. Between them, a real request goes through two local servers,
 * to see that a redirect changes neither its method nor its body. The tests share no state.
 */
#include "app/online/survey.h"

#include <gtest/gtest.h>

#include "local_server.h"

namespace quv {
namespace {

TEST(Survey, SendsWhatWasAnsweredAndNothingElse) {
    // The height ends in .6 on purpose: "1920x1080" below shows that the fraction is cut off, as
    // rounding would give 1081.
    const survey::Device device{"quvCAD 2027", 1920, 1080.6f, 1.25f};
    // Questions without an answer are left out of "answers", while "comment" and "device" stay as
    // "" and null. The device is passed here too, but is withheld because `send_device` isn't set.
    EXPECT_EQ(json_text(survey::payload({.rating = 4}, device)),
              R"({"action":"survey","answers":{},"comment":"","device":null,"rating":4,)"
              R"("sendDevice":false,"source":"quvcad-windows"})");
    const Survey full{.rating = 1,
                      .tried = {"Layers", "Drawing"},
                      .broken = "No",
                      .again = "Maybe",
                      .comment = "\"a\"\n",
                      .send_device = true};
    EXPECT_EQ(
        json_text(survey::payload(full, device)),
        R"({"action":"survey","answers":{"again":"Maybe","broken":"No","tried":["Layers","Drawing"]},)"
        R"("comment":"\"a\"\n","device":{"app":"quvCAD 2027 for Windows","build":28,"mobile":false,)"
        R"("pixelRatio":1.25,"platform":"windows","screen":"1920x1080"},"rating":1,)"
        R"("sendDevice":true,"source":"quvcad-windows"})");
}

TEST(Survey, ArrivesWhereTheServerSendsIt) {
    for (const std::string_view status : {"301 Moved", "302 Found", "308 Moved"}) {
        // The target must exist first, because its address goes into the Location header of the
        // other server.
        const LocalServer moved(LocalServer::with_status("200 OK", ""));
        const LocalServer server(
            LocalServer::with_status(status, "", "Location: " + moved.address()));
        ASSERT_TRUE(platform::ask_web({.address = server.address(), .sent = "{answers}"}));
        EXPECT_TRUE(moved.request().starts_with("POST ")) << status;
        EXPECT_TRUE(moved.request().ends_with("{answers}")) << status;
    }
}

TEST(Survey, TellsWhyItWasNotTaken) {
    constexpr std::string_view general = "Could not send the survey. Try again in a moment.";
    // An "error" counts only if it is a string in a JSON body, so 7 and "<html>" both give the
    // general sentence.
    const std::pair<Result<platform::WebAnswer>, std::string_view> cases[]{
        {platform::WebAnswer{422, R"({"error": "Rating missing"})"}, "Rating missing"},
        {platform::WebAnswer{422, R"({"error": 7})"}, general},
        {platform::WebAnswer{500, "<html>"}, general},
        {Failure{"Timeout was reached"}, "Could not reach quvcad.example: Timeout was reached"},
    };
    for (const auto& [answer, told] : cases) {
        const Outcome outcome = survey::outcome(answer);
        ASSERT_FALSE(outcome);
        EXPECT_EQ(outcome.reason(), told);
    }
    EXPECT_TRUE(survey::outcome(platform::WebAnswer{200, "anything"}));
}

}  // namespace
}  // namespace quv

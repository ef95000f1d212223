#include <gtest/gtest.h>

#include <cmath>

#include "base/json.h"
#include "model/constraints.h"

namespace quv::constraints {
namespace {

Props settings_with(std::string_view list) {
    Props settings;
    settings.set(settings_key, json_parse(list));
    return settings;
}

TEST(Constraints, AreStoredInTheSettings) {
    const std::vector<Constraint> list = {{3, Rule::Linear, {}, 17, false, true, 25},
                                          {4, Rule::Parallel, 9, 17, false, false, 180}};
    const Result<Json> stored = list_to_json(list);
    ASSERT_TRUE(stored);
    const std::string text = json_text(*stored);
    EXPECT_TRUE(text.starts_with(
        R"([{"number":3,"rule":"Linear","source":null,"source_end":false,"target":17,"target_end":true,"value":25.0},)"))
        << text;
    EXPECT_EQ(*read_list(settings_with(text)), list);
    EXPECT_TRUE(read_list(Props())->empty());
    // Written as null it would make the whole list unreadable.
    EXPECT_FALSE(list_to_json({{1, Rule::Radius, {}, 1, false, false, std::nan("")}}));
}

TEST(Constraints, AreReadWholeOrNotAtAll) {
    const std::pair<const char*, bool> lists[] = {
        {"[]", true},
        {"{}", false},
        {"null", false},
        {R"([[1,"Radius",null,2,true,false,3]])", true},
        {R"([[1,"Radius",null,2,true,false]])", false},
        {R"([[1,"Radius",null,2,true,false,3,4]])", false},
        {R"([[1,{"Radius":null},null,2,true,false,3]])", true},
        {R"([[1,{"Radius":1},null,2,true,false,3]])", false},
        {R"([[1,"radius",null,2,true,false,3]])", false},
        {R"([[1.0,"Radius",null,2,true,false,3]])", false},
        {R"([[1,"Radius",-1,2,true,false,3]])", false},
        {R"([[1,"Radius",null,2,true,false,null]])", false},
        {R"([{"number":1,"rule":"Radius","target":2,"source_end":true,"target_end":false,"value":3,"more":1}])",
         true},
        {R"([{"number":1,"rule":"Radius","target":2,"source_end":true,"target_end":false}])",
         false},
        {R"([[1,"Radius",null,2,true,false,3],7])", false},
    };
    for (const auto& [text, sound] : lists) {
        const Result<std::vector<Constraint>> list = read_list(settings_with(text));
        EXPECT_EQ(static_cast<bool>(list), sound) << text;
        if (!list) {
            EXPECT_EQ(list.reason(), "Cannot read the drawing's constraint definitions.");
        } else if (!list->empty()) {
            EXPECT_EQ(list->front(), (Constraint{1, Rule::Radius, {}, 2, true, false, 3})) << text;
        }
    }
}

TEST(Constraints, LeadFromAnObjectToThoseThatFollowIt) {
    const std::vector<Constraint> list = {{.number = 1, .source = 2, .target = 3},
                                          {.number = 2, .source = 1, .target = 2},
                                          {.number = 3, .target = 4}};
    EntityIds reached{1};
    add_ids(list, EntityIds{1}, reached);
    EXPECT_EQ(reached, (EntityIds{1, 2}));
    add_ids(list, reached, reached);
    EXPECT_EQ(reached, (EntityIds{1, 2, 3}));

    EntityIds all;
    add_chain_ids(list, all);
    EXPECT_EQ(all, (EntityIds{1, 2, 3, 4}));
    Document drawing;
    for (std::uint64_t id : {7, 2, 4, 2}) {
        Entity entity;
        entity.id = id;
        drawing.push_entity(std::move(entity));
    }
    drawing.put_slot(2, std::nullopt);
    const auto copies = entity_copies(drawing, all);
    ASSERT_EQ(copies.size(), 1U);
    EXPECT_EQ(copies.at(2).index, 3U);
}

}  // namespace
}  // namespace quv::constraints

#pragma once

#include <string>

namespace quv::ui::shaders {

/// Returns the GLSL code that has to be put before each of the shaders below.
std::string head();
extern const char* const plain_vertex;
extern const char* const plain_fragment;
extern const char* const line_vertex;
extern const char* const line_fragment;
extern const char* const marker_vertex;
extern const char* const styled_vertex;
extern const char* const styled_fragment;
extern const char* const text_vertex;
extern const char* const text_fragment;

}  // namespace quv::ui::shaders

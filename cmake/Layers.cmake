# Every folder of src is a layer: one static library from all its sources.
# It may include and link only the layers named behind BELOW; the test
# "layers" holds the #include lines against the same order. MAIN_HEADER is the
# one that most of its files include; QUVCAD_PRECOMPILE reads it only once.
function(quvcad_layer name)
  cmake_parse_arguments(LAYER "" "MAIN_HEADER" "BELOW;LIBRARIES;PRIVATE_LIBRARIES" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/${name}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  if(sources)
    add_library(quv_${name} STATIC ${sources})
    set(scope PUBLIC)
  else()
    add_library(quv_${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(quv_${name} ${scope} ${CMAKE_SOURCE_DIR}/src)
  foreach(below IN LISTS LAYER_BELOW)
    target_link_libraries(quv_${name} ${scope} quv_${below})
  endforeach()
  target_link_libraries(quv_${name} ${scope} ${LAYER_LIBRARIES})
  if(sources)
    target_link_libraries(quv_${name} PRIVATE ${LAYER_PRIVATE_LIBRARIES})
    if(QUVCAD_PRECOMPILE AND LAYER_MAIN_HEADER)
      # In <>, since a path would tie what ccache keeps to this folder.
      target_precompile_headers(quv_${name} PRIVATE <${LAYER_MAIN_HEADER}>)
      target_compile_options(quv_${name} PRIVATE -fpch-preprocess)  # ccache asks for it
    endif()
  endif()
endfunction()

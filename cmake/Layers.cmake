# Adds the layer `name`: one static library of all source files in the folder src/`name`. The layer
# may include and link only the layers behind BELOW. The test "layers" checks the #include lines
# against the same order. MAIN_HEADER is the header that most files of the layer include. With
# QUVCAD_PRECOMPILE, the compiler reads it only once.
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
      # Named in <>, as a path would contain the folder of this clone. Then other clones could not
      # use what ccache keeps.
      target_precompile_headers(quv_${name} PRIVATE <${LAYER_MAIN_HEADER}>)
      # ccache needs this option for precompiled headers.
      target_compile_options(quv_${name} PRIVATE -fpch-preprocess)
    endif()
  endif()
endfunction()

# Installs the libraries and builds the host program of README.md against that copy:
# cmake -DBUILD=… -DGENERATOR=… -P HostTest.cmake
set(folder ${BUILD}/host)
file(READ ${CMAKE_CURRENT_LIST_DIR}/../README.md readme)
foreach(language cmake cpp)
  string(FIND "${readme}" "```${language}\n" start)
  string(SUBSTRING "${readme}" ${start} -1 ${language})
  string(REGEX REPLACE "^```[a-z]+\n" "" ${language} "${${language}}")
  string(FIND "${${language}}" "```" end)
  string(SUBSTRING "${${language}}" 0 ${end} ${language})
endforeach()
string(REPLACE "target_link" "add_executable(host main.cpp)\ntarget_link" cmake "${cmake}")
file(CONFIGURE OUTPUT ${folder}/CMakeLists.txt @ONLY
     CONTENT "cmake_minimum_required(VERSION 3.25)\nproject(Host LANGUAGES CXX)\n${cmake}")
file(CONFIGURE OUTPUT ${folder}/main.cpp CONTENT "${cpp}" @ONLY)

set(ENV{CMAKE_PREFIX_PATH} ${folder}/installed)
execute_process(COMMAND ${CMAKE_COMMAND} --install ${BUILD} --prefix ${folder}/installed
                OUTPUT_QUIET COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${CMAKE_COMMAND} --fresh -G ${GENERATOR} -S ${folder} -B ${folder}/build
                OUTPUT_QUIET COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${CMAKE_COMMAND} --build ${folder}/build COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${folder}/build/host OUTPUT_VARIABLE answer COMMAND_ERROR_IS_FATAL ANY)
if(NOT answer STREQUAL "11224\n")
  message(FATAL_ERROR "The program answers ${answer}")
endif()

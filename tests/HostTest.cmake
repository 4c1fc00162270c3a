# Installs the libraries and builds the host programs of README.md against that copy:
# cmake -DBUILD=… -DGENERATOR=… -DFLAGS=… -P HostTest.cmake
set(folder ${BUILD}/host)
file(READ ${CMAKE_CURRENT_LIST_DIR}/../README.md readme)

# It names every operator.
file(GLOB operators ${CMAKE_CURRENT_LIST_DIR}/../QDPolyOperators/public/ZEOQDPoly*TopOper.h)
foreach(operator ${operators})
  string(REGEX REPLACE ".*/ZEOQDPoly(.*)TopOper.h" "\\1" operator ${operator})
  if(NOT readme MATCHES "`${operator}`")
    message(SEND_ERROR "README.md doesn't tell what ${operator} is for")
  endif()
endforeach()

include(${CMAKE_CURRENT_LIST_DIR}/TakeBlock.cmake)
take_block(cmake cmake)
take_block(cpp drill)
# The functions to copy, all in one header. Each piece also compiles by itself, except the preview, which calls others.
file(READ ${CMAKE_CURRENT_LIST_DIR}/../samples/README.md readme)
set(samples "")
set(pieces "")
set(count 0)
take_block(cpp sample)
while(sample)
  string(APPEND samples "${sample}")
  if(NOT sample MATCHES "ShowNext")
    math(EXPR count "${count} + 1")
    file(CONFIGURE OUTPUT ${folder}/piece${count}.cpp CONTENT "${sample}" @ONLY)
    string(APPEND pieces " piece${count}.cpp")
  endif()
  take_block(cpp sample)
endwhile()
string(APPEND cmake "add_executable(samples ${CMAKE_CURRENT_LIST_DIR}/HostSamples.cpp)\n"
                    "target_include_directories(samples PRIVATE .)\n"
                    "target_link_libraries(samples PRIVATE QDPolyOperators::ZEOQDPolyOperators)\n"
                    "add_library(pieces OBJECT${pieces})\n"
                    "target_link_libraries(pieces PRIVATE QDPolyOperators::ZEOQDPolyOperators)\n")
file(CONFIGURE OUTPUT ${folder}/CMakeLists.txt CONTENT "${cmake}" @ONLY)
file(CONFIGURE OUTPUT ${folder}/main.cpp CONTENT "${drill}" @ONLY)
file(CONFIGURE OUTPUT ${folder}/samples.h CONTENT "${samples}" @ONLY)

set(ENV{CMAKE_PREFIX_PATH} ${folder}/installed)
set(ENV{CXXFLAGS} "${FLAGS}")  # if the libraries have sanitizers, hosts need them, too
execute_process(COMMAND ${CMAKE_COMMAND} --install ${BUILD} --prefix ${folder}/installed
                OUTPUT_QUIET COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${CMAKE_COMMAND} --fresh -G ${GENERATOR} -S ${folder} -B ${folder}/build
                OUTPUT_QUIET COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${CMAKE_COMMAND} --build ${folder}/build COMMAND_ERROR_IS_FATAL ANY)
execute_process(COMMAND ${folder}/build/host OUTPUT_VARIABLE answer COMMAND_ERROR_IS_FATAL ANY)
if(NOT answer STREQUAL "11224\n")
  message(FATAL_ERROR "The first sample answers ${answer}")
endif()
execute_process(COMMAND ${folder}/build/samples COMMAND_ERROR_IS_FATAL ANY)

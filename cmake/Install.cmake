# cmake --install build [--prefix DIR]: the programs with all that they need in a folder of their own, which
# nobody has to write to, and what the desktop wants to know of them.
set(home lib/VarnoGPS)
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/links)
install(DIRECTORY ${PROJECT_BINARY_DIR}/data ${PROJECT_BINARY_DIR}/plugins DESTINATION ${home} USE_SOURCE_PERMISSIONS)
install(PROGRAMS ${PROJECT_BINARY_DIR}/VarnoWebView.so ${PROJECT_SOURCE_DIR}/tests/mapimport/sources_from_osm.py DESTINATION ${home})
foreach(program VarnoGPSPerdo VarnoGPSDownloader VarnoGPSDownloader2)
  if(TARGET ${program})
    install(TARGETS ${program} DESTINATION ${home})
    file(CREATE_LINK ../${home}/${program} ${PROJECT_BINARY_DIR}/links/${program} SYMBOLIC)
    install(FILES ${PROJECT_BINARY_DIR}/links/${program} DESTINATION bin)
  endif()
endforeach()
set(desktop ${PROJECT_SOURCE_DIR}/data/desktop)
install(FILES ${desktop}/VarnoGPSPerdo.desktop DESTINATION share/applications)
install(FILES ${desktop}/VarnoGPSPerdo.xml DESTINATION share/mime/packages)
install(FILES ${PROJECT_SOURCE_DIR}/data/icon.svg DESTINATION share/icons/hicolor/scalable/apps RENAME VarnoGPSPerdo.svg)
# The desktop's own lists, where the tools are there.
install(CODE "
  if(NOT DEFINED ENV{DESTDIR})
    execute_process(COMMAND update-mime-database \${CMAKE_INSTALL_PREFIX}/share/mime OUTPUT_QUIET ERROR_QUIET)
    execute_process(COMMAND update-desktop-database \${CMAKE_INSTALL_PREFIX}/share/applications OUTPUT_QUIET ERROR_QUIET)
  endif()")

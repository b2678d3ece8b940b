# find_package(vmkm) gives the target vmkm::vmkm; pkg-config knows the library as vmkm.
include(CMakePackageConfigHelpers)

set(package_dir ${CMAKE_INSTALL_LIBDIR}/cmake/vmkm)
install(TARGETS vmkm vmkcore EXPORT vmkm)
install(FILES include/vmkm.h DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(EXPORT vmkm NAMESPACE vmkm:: FILE vmkm-config.cmake DESTINATION ${package_dir})
write_basic_package_version_file(${PROJECT_BINARY_DIR}/vmkm-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/vmkm-config-version.cmake DESTINATION ${package_dir})

file(RELATIVE_PATH prefix_from_pkgconfig /prefix/${CMAKE_INSTALL_LIBDIR}/pkgconfig /prefix)
string(REGEX REPLACE "/$" "" prefix_from_pkgconfig "${prefix_from_pkgconfig}")
configure_file(cmake/vmkm.pc.in vmkm.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/vmkm.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)

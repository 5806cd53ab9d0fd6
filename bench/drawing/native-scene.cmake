target_link_libraries(bench-native-scene PRIVATE zq-test-support)

add_dependencies(test-house game kry-editor kry-importer kry-room kry-workbench)

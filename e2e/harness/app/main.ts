import '../../../src/main';
